-- A client who left no email address may be known only to the studio that booked the appointment.
ALTER TABLE calendar_entries ADD COLUMN desk_studio_id uuid;
