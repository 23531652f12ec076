-- Whether somebody has been told of an appointment stands in the mails that have left, too.
CREATE INDEX CONCURRENTLY IF NOT EXISTS outbox_news ON outbox (cause) WHERE cause IS NOT NULL;
