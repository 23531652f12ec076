-- Clients pay where the artist says now. Those who had been asked before the artist last changed it kept the former link.
-- Only web addresses: clients open it.
CREATE TEMPORARY TABLE now_paid ON COMMIT DROP AS
SELECT artist_id, user_id, payment_methods, payment_note,
  CASE WHEN payment_link ~* '^https?://' THEN payment_link END AS payment_link
FROM artist_settings JOIN artists ON artists.id = artist_id;
UPDATE proposals SET
  payment_link = now_paid.payment_link,
  payment_methods = now_paid.payment_methods,
  payment_note = now_paid.payment_note
FROM submissions JOIN now_paid USING (artist_id)
WHERE submissions.id = proposals.submission_id
  AND (proposals.payment_link, proposals.payment_methods, proposals.payment_note)
    IS DISTINCT FROM (now_paid.payment_link, now_paid.payment_methods, now_paid.payment_note);
UPDATE calendar_entries SET deposit_link = now_paid.payment_link
FROM now_paid
WHERE now_paid.user_id = calendar_entries.person_id AND calendar_entries.deposit_state = 'DUE'
  AND calendar_entries.deposit_link IS DISTINCT FROM now_paid.payment_link;
