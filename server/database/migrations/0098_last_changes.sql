-- Both are deleted two years after they last changed. Until now nobody noted when that was.
ALTER TABLE preregistrations ADD COLUMN changed_at timestamptz(3) NOT NULL DEFAULT now();
UPDATE preregistrations SET changed_at = greatest(created_at, completed_at);
ALTER TABLE profile_claims ADD COLUMN changed_at timestamptz(3) NOT NULL DEFAULT now();
UPDATE profile_claims SET changed_at = created_at;
