import { getTableColumns, getTableName, sql, type Column } from 'drizzle-orm';
import { toSnakeCase } from 'drizzle-orm/casing';
import { expect, it } from 'vitest';
import { IMAGE_COLUMNS } from '../media/unused-images.ts';
import { openTestDatabase } from '../testing.ts';
import { schemaDifferences, STORED_COLUMNS, TABLES } from './declared.ts';

const { db } = await openTestDatabase();

it('the code declares the same columns as the migrations', async () => {
  const { rows } = await db.execute(sql.raw(STORED_COLUMNS));
  expect(schemaDifferences(rows)).toEqual([]);
});

it('the code declares the same enum values as the constraints of the database', async () => {
  const { rows } = await db.execute<{ column: string; rule: string }>(sql`
    SELECT conrelid::regclass || '.' || attname AS column, pg_get_constraintdef(c.oid) AS rule
    FROM pg_constraint c JOIN pg_attribute ON attrelid = conrelid AND ARRAY[attnum] = conkey
    WHERE contype = 'c' AND pg_get_constraintdef(c.oid) LIKE '%ANY (ARRAY[''%'`);
  const taken = rows.map(({ column, rule }) => [
    column,
    [...rule.matchAll(/'(\w+)'/g)].map(([, word]) => word),
  ]);
  const words = TABLES.flatMap((table) =>
    Object.values(getTableColumns(table)).map((column) => [
      `${getTableName(table)}.${toSnakeCase(column.name)}`,
      column.enumValues,
    ]),
  );
  expect(taken.length).toBeGreaterThan(0);
  expect(Object.fromEntries(words)).toMatchObject(Object.fromEntries(taken));
});

it('the job that deletes unused images knows every column that refers to images', () => {
  const nameOf = (column: Column) => `${getTableName(column.table)}.${column.name}`;
  const named = TABLES.flatMap((table) => Object.values(getTableColumns(table)))
    .filter(({ name }) => /(url|attachments)$/i.test(name))
    .map(nameOf);
  // URL of the web page from which the data was taken, not an image.
  const others = ['unclaimed_profiles.sourceUrl'];
  expect([...IMAGE_COLUMNS.map(nameOf), ...others].sort()).toEqual(named.sort());
});

it('every foreign key has an index, which deleting a row needs', async () => {
  const { rows } = await db.execute(sql`
    SELECT c.conrelid::regclass AS table, a.attname AS column
    FROM pg_constraint c JOIN pg_attribute a ON a.attrelid = c.conrelid AND a.attnum = c.conkey[1]
    WHERE c.contype = 'f' AND NOT EXISTS (
      SELECT FROM pg_index i
      WHERE i.indrelid = c.conrelid AND i.indkey[0] = c.conkey[1]
        AND (i.indpred IS NULL OR pg_get_expr(i.indpred, i.indrelid) = format('(%I IS NOT NULL)', a.attname)))`);
  expect(rows).toEqual([]);
});
