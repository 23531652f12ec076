-- An appointment has a form in each studio in which it was to take place: what was signed there counts again once it
-- returns. Forms of appointments that belong to no studio any more keep none.
ALTER TABLE consents
  ADD COLUMN studio_id uuid,
  -- Rows are changed faster without them.
  DROP CONSTRAINT consents_pkey,
  DROP CONSTRAINT consents_token_key,
  ALTER COLUMN entry_id SET NOT NULL;
UPDATE consents SET studio_id = entries.studio_id
FROM calendar_entries AS entries WHERE entries.id = entry_id AND entries.studio_id IS NOT NULL;
ALTER TABLE consents
  ADD CONSTRAINT consents_form UNIQUE NULLS NOT DISTINCT (entry_id, studio_id),
  ADD CONSTRAINT consents_token_key UNIQUE (token),
  ADD FOREIGN KEY (studio_id) REFERENCES studios ON DELETE CASCADE;
CREATE INDEX consents_studio ON consents (studio_id) WHERE studio_id IS NOT NULL;
