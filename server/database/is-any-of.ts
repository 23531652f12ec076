import { sql, type Column, type SQL, type SQLWrapper } from 'drizzle-orm';

/**
 * The same as `inArray` with a query, for use beside an `OR`: there PostgreSQL would read the whole table, while
 * a list that it makes first leaves it free to use its indexes.
 */
export function isAnyOf(column: Column, query: SQLWrapper): SQL {
  return sql`${column} = ANY(ARRAY${query})`;
}
