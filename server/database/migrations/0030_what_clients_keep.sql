-- What an artist told a client, once the request itself is gone: with the artist's account, or deleted for good.
CREATE TABLE kept_replies (
  id uuid PRIMARY KEY,
  project_id uuid NOT NULL REFERENCES projects ON DELETE CASCADE,
  artist_slug text NOT NULL,
  reply jsonb NOT NULL,
  messages jsonb NOT NULL,
  attachments text[] NOT NULL DEFAULT '{}',
  kept_at timestamptz(3) NOT NULL DEFAULT now()
);
CREATE INDEX kept_replies_project ON kept_replies (project_id);

-- Nobody knows when the drafts of before were last changed, so their time begins now.
ALTER TABLE projects ADD COLUMN changed_at timestamptz(3) NOT NULL DEFAULT now();
CREATE INDEX projects_guest_drafts ON projects (changed_at) WHERE status = 'DRAFT' AND owner_id IS NULL;

-- Copies of what a guest had sent bore the guest's contacts, and go to whoever signs in next on the device.
UPDATE projects SET contact_name = NULL, contact_email = NULL, contact_phone = NULL
WHERE status = 'DRAFT' AND owner_id IS NULL;

-- From now on mails go to the address that was given with a project. Where the account has moved to another one
-- since, they go on reaching that: it counts as proven from the moment of the move.
UPDATE calendar_entries SET client_email = users.email
FROM submissions, projects, users
WHERE submissions.id = calendar_entries.submission_id AND projects.id = submissions.project_id
  AND users.id = projects.owner_id AND projects.contact_email <> users.email AND sent_at < users.email_proven_at
  AND client_email = projects.contact_email;

UPDATE projects SET contact_email = users.email
FROM users
WHERE users.id = projects.owner_id AND contact_email <> users.email AND sent_at < users.email_proven_at;
