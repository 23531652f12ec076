-- Set when the artist cancels or reschedules the journey for which the appointment was made.
ALTER TABLE calendar_entries ADD COLUMN place_lost boolean NOT NULL DEFAULT false;
