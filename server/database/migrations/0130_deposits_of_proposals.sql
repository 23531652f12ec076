-- Once a client had paid, their proposals asked for no deposit. What was paid is read from the request now, and may stop
-- counting: the next date costs a deposit again, unless the artist takes none by now.
UPDATE proposals SET deposit_cents = least(paid.cents, proposals.price_cents)
FROM (
  SELECT submission_id, max(deposit_cents) AS cents FROM calendar_entries
  WHERE status = 'CANCELLED' AND deposit_state = 'PAID_VERIFIED' GROUP BY submission_id
) AS paid
JOIN submissions ON submissions.id = paid.submission_id
JOIN artist_settings ON artist_settings.artist_id = submissions.artist_id AND artist_settings.deposit_cents > 0
WHERE proposals.submission_id = paid.submission_id AND proposals.deposit_cents = 0;
