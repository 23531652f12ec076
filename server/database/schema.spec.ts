import { getTableColumns, getTableName, sql, type Column } from 'drizzle-orm';
import { toSnakeCase } from 'drizzle-orm/casing';
import { expect, it } from 'vitest';
import { PICTURE_COLUMNS } from '../media/unused-pictures.ts';
import { openTestDatabase } from '../testing.ts';
import { schemaDifferences, STORED_COLUMNS, TABLES } from './declared.ts';

const { db } = await openTestDatabase();

it('the declared columns are those of the migrations', async () => {
  const { rows } = await db.execute(sql.raw(STORED_COLUMNS));
  expect(schemaDifferences(rows)).toEqual([]);
});

it('the declared words are those that the database takes', async () => {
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

it('the columns that name pictures are known to the job that deletes unused ones', () => {
  const nameOf = (column: Column) => `${getTableName(column.table)}.${column.name}`;
  const named = TABLES.flatMap((table) => Object.values(getTableColumns(table)))
    .filter(({ name }) => /(url|attachments)$/i.test(name))
    .map(nameOf);
  // The page from which somebody's data were taken.
  const others = ['unclaimed_profiles.sourceUrl'];
  expect([...PICTURE_COLUMNS.map(nameOf), ...others].sort()).toEqual(named.sort());
});

it('has an index for every reference, which is read whenever a row goes', async () => {
  const { rows } = await db.execute(sql`
    SELECT c.conrelid::regclass AS table, a.attname AS column
    FROM pg_constraint c JOIN pg_attribute a ON a.attrelid = c.conrelid AND a.attnum = c.conkey[1]
    WHERE c.contype = 'f' AND NOT EXISTS (
      SELECT FROM pg_index i
      WHERE i.indrelid = c.conrelid AND i.indkey[0] = c.conkey[1]
        AND (i.indpred IS NULL OR pg_get_expr(i.indpred, i.indrelid) = format('(%I IS NOT NULL)', a.attname)))`);
  expect(rows).toEqual([]);
});
