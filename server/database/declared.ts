/** Compares the tables that the code declares with those that the migrations have created. */
import { getTableColumns, getTableName, is, type Column } from 'drizzle-orm';
import { toSnakeCase } from 'drizzle-orm/casing';
import { PgTable } from 'drizzle-orm/pg-core';
import * as accounts from './schema/accounts.ts';
import * as alerts from './schema/alerts.ts';
import * as artists from './schema/artists.ts';
import * as calendar from './schema/calendar.ts';
import * as projects from './schema/projects.ts';
import * as studios from './schema/studios.ts';

const SCHEMAS = [accounts, artists, studios, projects, calendar, alerts];
export const TABLES = SCHEMAS.flatMap((schema) => Object.values(schema)).filter((each) => is(each, PgTable));

/** One row per column, in the format of `describe`. */
export const STORED_COLUMNS = `
  SELECT concat_ws(' ', c.relname || '.' || a.attname, format_type(a.atttypid, a.atttypmod),
    CASE WHEN a.attnotnull THEN 'required' END,
    CASE WHEN a.atthasdef OR a.attidentity <> '' THEN 'preset' END) AS description
  FROM pg_class c JOIN pg_attribute a ON a.attrelid = c.oid AND a.attnum > 0 AND NOT a.attisdropped
  WHERE c.relkind = 'r' AND c.relnamespace = 'public'::regnamespace AND c.relname <> 'migrations'`;

function describe(column: Column): string {
  const name = `${getTableName(column.table)}.${toSnakeCase(column.name)}`;
  const type = column.getSQLType().replace(/^timestamptz\(3\)/, 'timestamp(3) with time zone');
  const preset = column.hasDefault || column.generated || column.generatedIdentity;
  return [name, type, column.notNull && 'required', preset && 'preset'].filter(Boolean).join(' ');
}

/** Differences between the declared columns and the rows of `STORED_COLUMNS`. */
export function schemaDifferences(rows: readonly Record<string, unknown>[]): string[] {
  const stored = rows.map(({ description }) => String(description));
  const declared = TABLES.flatMap((table) => Object.values(getTableColumns(table)).map(describe));
  return [
    ...declared.filter((column) => !stored.includes(column)).map((column) => `missing: ${column}`),
    ...stored.filter((column) => !declared.includes(column)).map((column) => `unknown: ${column}`),
  ];
}
