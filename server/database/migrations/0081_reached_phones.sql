-- The phones that have got a push already: when it is tried again, only the others get it.
ALTER TABLE outbox ADD COLUMN reached text[] NOT NULL DEFAULT '{}';
