-- A message of the artist now settles the client's request for another time. Earlier messages only hid it.
UPDATE calendar_entries SET reschedule_requested_at = NULL
WHERE reschedule_requested_at IS NOT NULL AND starts_at > now()
  AND kind = 'BOOKING' AND status IN ('PENDING', 'CONFIRMED')
  AND EXISTS (
    SELECT FROM thread_items
    WHERE submission_id = calendar_entries.submission_id AND side = 'ARTIST' AND kind = 'TEXT'
      AND created_at > reschedule_requested_at);
