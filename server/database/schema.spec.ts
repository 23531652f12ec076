import { getTableColumns, getTableName, is, sql, type Column } from 'drizzle-orm';
import { toSnakeCase } from 'drizzle-orm/casing';
import { PgTable } from 'drizzle-orm/pg-core';
import { describe, expect, it } from 'vitest';
import { PICTURE_COLUMNS } from '../media/unused-pictures.ts';
import { openTestDatabase } from '../testing.ts';
import * as accounts from './schema/accounts.ts';
import * as alerts from './schema/alerts.ts';
import * as artists from './schema/artists.ts';
import * as calendar from './schema/calendar.ts';
import * as projects from './schema/projects.ts';
import * as studios from './schema/studios.ts';

const { db } = await openTestDatabase();

const families = [accounts, artists, studios, projects, calendar, alerts];
const declared = families.flatMap((family) => Object.values(family)).filter((each) => is(each, PgTable));

describe('the declared tables', () => {
  it('are those of the migrations, with the same columns', async () => {
    const { rows } = await db.execute<{ table: string; columns: string[] }>(sql`
      SELECT c.relname AS table,
        array_agg(concat_ws(' ', a.attname, format_type(a.atttypid, a.atttypmod),
          CASE WHEN a.attnotnull THEN 'required' END,
          CASE WHEN a.atthasdef OR a.attidentity <> '' THEN 'preset' END) ORDER BY a.attname COLLATE "C") AS columns
      FROM pg_class c JOIN pg_attribute a ON a.attrelid = c.oid AND a.attnum > 0 AND NOT a.attisdropped
      WHERE c.relkind = 'r' AND c.relnamespace = 'public'::regnamespace AND c.relname <> 'migrations'
      GROUP BY c.relname`);
    const stored = Object.fromEntries(rows.map(({ table, columns }) => [table, columns]));

    const expected = Object.fromEntries(
      declared.map((table) => [
        getTableName(table),
        Object.values(getTableColumns(table))
          .map((column) => {
            const type = column.getSQLType().replace(/^timestamptz\(3\)/, 'timestamp(3) with time zone');
            const preset = column.hasDefault || column.generated || column.generatedIdentity;
            const name = toSnakeCase(column.name);
            return [name, type, column.notNull && 'required', preset && 'preset'].filter(Boolean).join(' ');
          })
          .sort(),
      ]),
    );
    expect(stored).toEqual(expected);
  });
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
  const words = declared.flatMap((table) =>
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
  const named = declared
    .flatMap((table) => Object.values(getTableColumns(table)))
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
