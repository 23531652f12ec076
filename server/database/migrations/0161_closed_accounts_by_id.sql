-- There are none at most times.
CREATE INDEX CONCURRENTLY IF NOT EXISTS users_closed ON users (id) WHERE closed_email IS NOT NULL;
