-- What was sent without an account: the link of a forwarded mail is enough to take it over under its sender's address.
ALTER TABLE projects ADD COLUMN sent_as_guest boolean NOT NULL DEFAULT false;

-- Of accounts whose address was never proven nobody knows any more how they came by a project.
UPDATE projects SET sent_as_guest = true
WHERE status = 'SENT'
  AND (owner_id IS NULL OR owner_id IN (SELECT id FROM users WHERE email_proven_at IS NULL));
