-- Where a deposit is paid stands in its artist's settings alone.
ALTER TABLE proposals DROP COLUMN payment_link, DROP COLUMN payment_methods, DROP COLUMN payment_note;
ALTER TABLE calendar_entries DROP COLUMN deposit_link;
