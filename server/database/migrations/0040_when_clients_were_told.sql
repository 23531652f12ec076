-- Whoever has just been told of an appointment's time isn't reminded of it.
ALTER TABLE calendar_entries ADD COLUMN told_at timestamptz(3);
