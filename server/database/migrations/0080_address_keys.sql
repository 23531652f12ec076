-- Addresses that a phone opens in its own browser, where nobody is signed in: each opens once, for the session that asked.
CREATE TABLE address_keys (
  key_hash text PRIMARY KEY,
  session_id uuid NOT NULL REFERENCES sessions ON DELETE CASCADE,
  path text NOT NULL,
  expires_at timestamptz(3) NOT NULL
);
CREATE INDEX address_keys_session ON address_keys (session_id);
