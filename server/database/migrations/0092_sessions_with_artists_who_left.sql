-- A client's sessions, once the artist's account is gone. Of those who have left before, nobody knows how long the last
-- one was.
ALTER TABLE kept_replies ADD COLUMN sessions jsonb NOT NULL DEFAULT '[]';
UPDATE kept_replies SET sessions = jsonb_build_array(jsonb_build_object(
  'id', kept_replies.id, 'startsAt', reply #> '{appointment,startsAt}', 'endsAt', reply #> '{appointment,startsAt}',
  'title', projects.title))
FROM projects
WHERE projects.id = project_id AND jsonb_typeof(reply -> 'appointment') = 'object';
