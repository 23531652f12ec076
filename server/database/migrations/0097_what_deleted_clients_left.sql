-- Clients who have deleted their account: whoever still has the link to what they sent finds nothing there any more.
UPDATE projects SET public_token = replace(gen_random_uuid() || '-' || gen_random_uuid(), '-', '')
WHERE status = 'SENT' AND owner_id IS NULL AND contact_email IS NULL;

UPDATE project_references SET name = ''
WHERE name <> '' AND project_id IN (
  SELECT id FROM projects WHERE status = 'SENT' AND owner_id IS NULL AND contact_email IS NULL);

UPDATE calendar_entries SET calendar_key = NULL
WHERE submission_id IN (
  SELECT submissions.id FROM submissions JOIN projects ON projects.id = project_id
  WHERE status = 'SENT' AND owner_id IS NULL AND contact_email IS NULL);
