-- Requests that their artists had declined before stay as they are: their clients have been sent to other artists.
ALTER TABLE studio_requests ADD COLUMN declined_at timestamptz(3);
