-- A message of the artist now settles the client's request for another time. Earlier messages only hid it.
UPDATE calendar_entries SET reschedule_requested_at = NULL
WHERE starts_at > now() AND EXISTS (
  SELECT FROM thread_items
  WHERE submission_id = calendar_entries.submission_id AND side = 'ARTIST' AND kind = 'TEXT'
    AND created_at > reschedule_requested_at);
