-- The studio whose desk has closed a request that one of its artists had: its client reads who said no.
ALTER TABLE submissions ADD COLUMN declined_by text;
