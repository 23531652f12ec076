import { and, eq, getTableColumns, isNull, type InferInsertModel, type SQL } from 'drizzle-orm';
import type { PgTable } from 'drizzle-orm/pg-core';

/**
 * The rows that say all of this already. Whoever adds something looks for them first: sent again after a lost answer, it
 * stays one.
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
