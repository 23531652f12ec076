-- What writes were answered within the last hour: whoever hears nothing sends the same again, under the same key.
CREATE TABLE answers (
  key text PRIMARY KEY,
  -- Nothing while the call is under way.
  status integer,
  body text,
  user_id uuid REFERENCES users ON DELETE CASCADE,
  given_at timestamptz(3) NOT NULL DEFAULT now()
);
CREATE INDEX answers_user ON answers (user_id);
