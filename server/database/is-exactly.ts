import { and, eq, getTableColumns, isNull, type InferInsertModel, type SQL } from 'drizzle-orm';
import type { PgTable } from 'drizzle-orm/pg-core';

/**
 * The rows that say all of this already. Whoever adds something looks for them first, for the sake of apps that send no key
 * with it (`answers.ts`): after a lost answer they send it again, and it stays one. Once no such app calls any more, this
 * may go.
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
