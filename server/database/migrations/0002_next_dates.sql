-- The order of the directory. Reading every calendar for each visitor would take seconds.
ALTER TABLE artists ADD COLUMN next_date timestamptz(3);
CREATE INDEX artists_next_date ON artists (next_date, slug) WHERE published;
CREATE INDEX open_books ON artist_settings (artist_id) INCLUDE (books_until) WHERE books_open;
