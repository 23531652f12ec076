-- Drawings without a ground are made for paper, and invisible on dark pages. Those that are stored are looked at once.
ALTER TABLE media_files ADD COLUMN shown_as text;
CREATE INDEX media_files_unseen ON media_files (path) WHERE shown_as IS NULL;
