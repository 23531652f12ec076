import { sql, type Column, type SQL, type SQLWrapper } from 'drizzle-orm';

/**
 * Like `inArray`, but faster in two cases:
 * - Next to an `OR`, PostgreSQL would scan the whole table for a subquery. As an array, the subquery runs
 *   first and leaves the indexes usable.
 * - Thousands of ids are sent as one parameter instead of one each.
 */
export function isAnyOf(column: Column, found: SQLWrapper | readonly string[]): SQL {
  const list = 'getSQL' in found ? sql`ARRAY${found}` : sql`${sql.param(`{${found.join()}}`)}::uuid[]`;
  return sql`${column} = ANY(${list})`;
}
