-- Where an appointment was agreed on. Until now that followed the tour on which it was made, also when the tour was
-- deleted. What a guest has to do during a stay belongs to its studio.
ALTER TABLE calendar_entries ADD COLUMN venue text, ADD COLUMN city text, ADD COLUMN journey_id uuid;
UPDATE calendar_entries SET
  venue = place.venue, city = place.city, journey_id = place.journey_id, studio_id = place.studio_id
FROM (
  SELECT entries.id, away.id AS journey_id,
    CASE WHEN entries.ends_at > now() THEN away.studio_id END AS studio_id,
    CASE WHEN away.id IS NULL THEN artists.studio_name ELSE away.venue END AS venue,
    CASE WHEN away.id IS NULL THEN artists.city ELSE away.city END AS city
  FROM calendar_entries AS entries
  JOIN artists ON artists.user_id = entries.person_id
  LEFT JOIN LATERAL (
    SELECT * FROM (
      SELECT id, kind, NULL::uuid AS studio_id, city, starts_at, coalesce(ends_at, starts_at) AS ends_at,
        coalesce(venue, CASE kind WHEN 'CONVENTION' THEN title END) AS venue
      FROM work_windows WHERE artist_id = artists.id
      UNION ALL
      SELECT stays.id, 'GUEST_SPOT', studios.id, studios.city, stays.starts_at, stays.ends_at, studios.name
      FROM studio_guests AS stays
      JOIN studios ON studios.id = stays.studio_id AND studios.closed_at IS NULL
      JOIN studio_members AS members ON members.id = stays.member_id AND members.user_id = artists.user_id
    ) AS journeys
    WHERE (entries.starts_at AT TIME ZONE artists.timezone)::date
      BETWEEN (starts_at AT TIME ZONE artists.timezone)::date AND (ends_at AT TIME ZONE artists.timezone)::date
    ORDER BY kind, studio_id IS NOT NULL, starts_at DESC
    LIMIT 1
  ) AS away ON true
  WHERE entries.kind = 'BOOKING' AND entries.studio_id IS NULL
) AS place
WHERE calendar_entries.id = place.id;

-- What was stored over a clash is little, and looked for among all appointments.
CREATE INDEX calendar_forced ON calendar_entries USING gist (person_id, span) WHERE forced;

-- A guest who was taken out of the team isn't announced any more, but comes back to the same days when invited again.
ALTER TABLE studio_guests ADD COLUMN expected boolean NOT NULL DEFAULT true;

-- People who had changed their name since they joined.
UPDATE studio_members SET name = users.name FROM users
WHERE users.id = studio_members.user_id AND users.name <> studio_members.name;
