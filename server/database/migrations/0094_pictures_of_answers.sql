-- Whether an answer still names a picture is asked of each picture every day.
CREATE INDEX ON submissions USING gin (answer_attachments) WHERE answer_attachments <> '{}';
