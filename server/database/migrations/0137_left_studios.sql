-- Whoever comes back to a studio takes the clients along again who were to come there, however they had been booked.
ALTER TABLE calendar_entries ADD COLUMN left_studio_id uuid;
