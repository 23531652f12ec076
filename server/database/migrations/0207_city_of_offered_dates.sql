-- The city that the client was told. The page warns them if the artist will be in another one. Null for older dates.
ALTER TABLE offered_dates ADD COLUMN city text;
