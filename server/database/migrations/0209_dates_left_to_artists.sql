-- Once the client has written since booking the date, only the artist can release it. Earlier messages count too.
UPDATE calendar_entries SET deposit_release = false
WHERE deposit_release AND deposit_state = 'DUE' AND status = 'PENDING' AND deposit_due_at > now()
  AND EXISTS (
    SELECT FROM thread_items
    WHERE submission_id = calendar_entries.submission_id AND side = 'CLIENT'
      AND kind IN ('TEXT', 'RESCHEDULE_REQUESTED') AND created_at > calendar_entries.created_at);
