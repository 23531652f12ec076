-- A request continues a colleague's only when that colleague has passed it on, and can take it back then. What a
-- studio's desk has given to somebody else is the other's alone.
UPDATE submissions taken
SET passed_from = NULL
FROM studio_requests request, submissions before, artists sender
WHERE request.submission_id = taken.id
  AND before.id = taken.passed_from
  AND sender.id = before.artist_id
  AND request.assigned_by_name IS DISTINCT FROM sender.display_name;
