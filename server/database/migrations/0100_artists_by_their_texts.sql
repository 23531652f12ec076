-- Every name is read to count those with a common word in them, or with fewer than three letters: the index of letter
-- groups finds neither. This one holds the texts alone, a fifteenth of the table.
CREATE INDEX artists_texts ON artists (search_text) INCLUDE (id) WHERE published;
