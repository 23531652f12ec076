-- Returns requests that nobody has to the studio's desk. Their assignees had joined it while deleting their accounts.
UPDATE studio_requests
SET state = 'UNASSIGNED', assigned_at = NULL, assigned_by_name = NULL, declined_at = NULL,
  unassigned_since = now(), reminded_at = NULL
WHERE state = 'ASSIGNED' AND assignee_id IS NULL AND submission_id IS NULL;
