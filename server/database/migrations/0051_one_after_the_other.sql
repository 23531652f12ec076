-- Pictures are checked one after the other, so that no run has to look at all of them.
ALTER TABLE media_files ADD COLUMN checked_at timestamptz(3) NOT NULL DEFAULT now();
CREATE INDEX media_files_turn ON media_files (checked_at);
CREATE INDEX ON portfolio_items (image_url);
CREATE INDEX ON flash_designs (image_url);
CREATE INDEX ON project_references (url);
CREATE INDEX ON thread_items USING gin (attachments) WHERE attachments <> '{}';

-- A desk is told once of a request that nobody takes.
ALTER TABLE studio_requests ADD COLUMN reminded_at timestamptz(3);
