-- Reminders read what was said lately, deleted accounts and their records go by the address, and mails leave in turn and go
-- when they are old: each of these read a whole table.
CREATE INDEX CONCURRENTLY IF NOT EXISTS thread_items_lately ON thread_items (created_at);
CREATE INDEX CONCURRENTLY IF NOT EXISTS outbox_age ON outbox (created_at);
CREATE INDEX CONCURRENTLY IF NOT EXISTS outbox_dropped ON outbox (dropped_at) WHERE dropped_at IS NOT NULL;
CREATE INDEX CONCURRENTLY IF NOT EXISTS outbox_readers ON outbox (to_email);
CREATE INDEX CONCURRENTLY IF NOT EXISTS outbox_turn ON outbox (channel, created_at) WHERE sent_at IS NULL AND dropped_at IS NULL;
CREATE INDEX CONCURRENTLY IF NOT EXISTS projects_guests ON projects (contact_email) WHERE owner_id IS NULL;
CREATE INDEX CONCURRENTLY IF NOT EXISTS projects_guests_sent ON projects (sent_at) WHERE owner_id IS NULL AND status = 'SENT';
