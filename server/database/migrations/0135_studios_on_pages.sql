-- The studio that an artist's page names, if they belong to it. Guests have their own elsewhere, whatever it is called.
ALTER TABLE artists ADD COLUMN studio_id uuid REFERENCES studios ON DELETE SET NULL;
CREATE INDEX artists_studio ON artists (studio_id) WHERE studio_id IS NOT NULL;
UPDATE artists SET studio_id = named.id
FROM (
  SELECT DISTINCT ON (artists.id) artists.id AS artist_id, studios.id
  FROM artists
  JOIN studio_members AS members ON members.user_id = artists.user_id
    AND members.status = 'ACTIVE' AND members.role <> 'GUEST'
  JOIN studios ON studios.id = members.studio_id AND studios.closed_at IS NULL AND studios.name = artists.studio_name
  ORDER BY artists.id, studios.city_slug IS DISTINCT FROM artists.city_slug, members.joined_at
) AS named
WHERE artists.id = named.artist_id;
