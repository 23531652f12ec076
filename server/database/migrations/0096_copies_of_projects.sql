-- The first project that a copy repeats: who has declined the idea there isn't suggested for it again.
ALTER TABLE projects ADD COLUMN copy_of uuid REFERENCES projects ON DELETE SET NULL;
CREATE INDEX ON projects (copy_of) WHERE copy_of IS NOT NULL;
