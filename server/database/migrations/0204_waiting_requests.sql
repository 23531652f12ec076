-- Finds requests whose clients have just waited for days. The expression is that of WAITS_SINCE.
CREATE INDEX CONCURRENTLY IF NOT EXISTS submissions_waiting
  ON submissions (greatest(received_at, answered_at, change_requested_at))
  WHERE state = 'NEW' OR change_requested_at IS NOT NULL;
