-- An account closes first, and is then taken apart in pieces. Until that is done, its address stands here: another account may
-- bear it again.
ALTER TABLE users ADD COLUMN closed_email text;
