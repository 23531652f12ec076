-- So that counting the artists of each city, which every page of the directory asks for, reads an index alone.
CREATE INDEX artists_cities ON artists (city_slug, city) WHERE published;
