-- No query uses this index any more.
DROP INDEX CONCURRENTLY IF EXISTS submissions_waiting;
