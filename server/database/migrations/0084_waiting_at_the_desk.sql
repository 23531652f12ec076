-- Since when nobody at the studio has the request: it may come back to the desk long after it was received.
ALTER TABLE studio_requests ADD COLUMN unassigned_since timestamptz(3) NOT NULL DEFAULT now();
-- Nobody knows when those came back that somebody has had before. It was later than they were received.
UPDATE studio_requests SET unassigned_since = received_at + CASE
  WHEN source = 'DIRECT' OR EXISTS (SELECT FROM submissions WHERE submissions.project_id = studio_requests.project_id)
  THEN interval '1 minute' ELSE interval '0' END;
