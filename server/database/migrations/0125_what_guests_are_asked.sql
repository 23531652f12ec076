-- What a studio wants of somebody in its team beyond what they have accepted: other days as a guest, or a guest's other
-- role. It waits here until they accept it.
CREATE TABLE studio_asks (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  member_id uuid NOT NULL REFERENCES studio_members ON DELETE CASCADE,
  guest_id uuid REFERENCES studio_guests ON DELETE CASCADE,
  starts_at timestamptz(3),
  ends_at timestamptz(3),
  role text,
  token_hash text NOT NULL UNIQUE,
  expires_at timestamptz(3) NOT NULL,
  accepted_at timestamptz(3),
  CHECK ((guest_id IS NULL) = (role IS NOT NULL)),
  CHECK ((guest_id IS NULL) = (starts_at IS NULL) AND (guest_id IS NULL) = (ends_at IS NULL))
);
CREATE INDEX studio_asks_member ON studio_asks (member_id);
CREATE INDEX studio_asks_guest ON studio_asks (guest_id);
