-- Who has brought a mail about, until their limits let it go.
ALTER TABLE outbox ADD COLUMN sender jsonb;
