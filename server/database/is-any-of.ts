import { sql, type Column, type SQL, type SQLWrapper } from 'drizzle-orm';

/**
 * The same as `inArray`, for two cases that are slow with it. Beside an `OR` PostgreSQL would read the whole table for a
 * query, while a list that it makes first leaves it free to use its indexes. And each of thousands of ids would be a
 * parameter of its own.
 */
export function isAnyOf(column: Column, found: SQLWrapper | readonly string[]): SQL {
  const list = 'getSQL' in found ? sql`ARRAY${found}` : sql`${sql.param(`{${found.join()}}`)}::uuid[]`;
  return sql`${column} = ANY(${list})`;
}
