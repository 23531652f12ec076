-- What clients write who can't come, and have no conversation with the artist.
ALTER TABLE calendar_entries ADD COLUMN reschedule_text text;
