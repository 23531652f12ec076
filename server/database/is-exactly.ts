import { and, eq, getTableColumns, isNull, type InferInsertModel, type SQL } from 'drizzle-orm';
import type { PgTable } from 'drizzle-orm/pg-core';

/**
 * Matches rows that have exactly these values. Code that adds a row looks for an identical one first, because
 * old apps retry after a lost response without an idempotency key (`idempotency.ts`). Can be deleted once no such
 * app is in use.
 */
export function isExactly<T extends PgTable>(
  table: T,
  values: Partial<InferInsertModel<T>>,
): SQL | undefined {
  const columns = getTableColumns(table);
  const given = Object.entries(values).filter(([, value]) => value !== undefined);
  return and(
    ...given.map(([name, value]) => (value === null ? isNull(columns[name]) : eq(columns[name], value))),
  );
}
