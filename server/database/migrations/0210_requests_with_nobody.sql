-- Returns requests without an assignee to the studio's desk. Their assignees had joined the studio while deleting their
-- accounts.
UPDATE studio_requests
SET state = 'UNASSIGNED', assigned_at = NULL, assigned_by_name = NULL, declined_at = NULL,
  unassigned_since = now(), reminded_at = NULL
WHERE state = 'ASSIGNED' AND assignee_id IS NULL AND submission_id IS NULL;

-- Archives withdrawn requests, and declined ones that no colleague could take. Both used to stay with their assignees.
UPDATE studio_requests
SET state = 'ARCHIVED', archived_at = coalesce(archived_at, closed_at),
  archive_reason = 'Il cliente ha ritirato la richiesta.'
FROM submissions
WHERE submissions.id = submission_id AND submissions.state = 'WITHDRAWN';

UPDATE studio_requests
SET state = 'ARCHIVED', archived_at = closed_at
FROM submissions
WHERE submissions.id = submission_id AND submissions.state = 'DECLINED'
  AND studio_requests.state = 'ASSIGNED' AND declined_at IS NULL;

-- Archives such requests too if their artist has deleted them.
UPDATE studio_requests
SET state = 'ARCHIVED', archived_at = now(), archive_reason = 'Il cliente ha ritirato la richiesta.'
FROM kept_replies
WHERE state = 'ASSIGNED' AND submission_id IS NULL AND kept_replies.project_id = studio_requests.project_id
  AND reply ->> 'state' = 'WITHDRAWN';

UPDATE studio_requests
SET state = 'ARCHIVED', archived_at = now()
FROM kept_replies, studio_members, artists
WHERE state = 'ASSIGNED' AND submission_id IS NULL AND declined_at IS NULL
  AND studio_members.id = assignee_id AND artists.user_id = studio_members.user_id
  AND kept_replies.project_id = studio_requests.project_id AND artist_slug = artists.slug
  AND reply ->> 'state' = 'DECLINED';
