-- What alerts have told goes when it is old. Nobody looks any more for the pictures that were seen longest ago.
CREATE INDEX CONCURRENTLY IF NOT EXISTS alert_events_age ON alert_events (occurred_at);
DROP INDEX CONCURRENTLY IF EXISTS media_files_turn;
