-- A project can be with as many artists as the client chose, however often colleagues hand it to and fro.
ALTER TABLE submissions ADD COLUMN origin_id uuid;
