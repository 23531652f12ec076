CREATE EXTENSION IF NOT EXISTS btree_gist;
CREATE EXTENSION IF NOT EXISTS pg_trgm;

-- Accounts

CREATE TABLE users (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  email text NOT NULL UNIQUE CHECK (email = lower(email) AND length(email) <= 254),
  email_proven_at timestamptz(3),
  password_hash text,
  google_subject text UNIQUE,
  name text NOT NULL CHECK (length(name) BETWEEN 1 AND 120),
  locale text CHECK (locale IN ('it', 'en', 'es', 'fr', 'de')),
  is_admin boolean NOT NULL DEFAULT false,
  notifications_off text[] NOT NULL DEFAULT '{NEWS}',
  created_at timestamptz(3) NOT NULL DEFAULT now()
);

CREATE TABLE sessions (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  user_id uuid NOT NULL REFERENCES users ON DELETE CASCADE,
  generation integer NOT NULL DEFAULT 1,
  rotated_at timestamptz(3) NOT NULL DEFAULT now(),
  native boolean NOT NULL DEFAULT false,
  user_agent text,
  ip text,
  created_at timestamptz(3) NOT NULL DEFAULT now(),
  last_used_at timestamptz(3),
  expires_at timestamptz(3) NOT NULL
);
CREATE INDEX sessions_user ON sessions (user_id);

CREATE TABLE push_devices (
  token text PRIMARY KEY,
  platform text NOT NULL CHECK (platform IN ('IOS', 'ANDROID')),
  user_id uuid NOT NULL REFERENCES users ON DELETE CASCADE,
  session_id uuid REFERENCES sessions ON DELETE CASCADE,
  created_at timestamptz(3) NOT NULL DEFAULT now()
);
CREATE INDEX push_devices_user ON push_devices (user_id);
CREATE INDEX push_devices_session ON push_devices (session_id);

CREATE TABLE mail_links (
  token_hash text PRIMARY KEY,
  kind text NOT NULL CHECK (kind IN ('RESET', 'EMAIL', 'CLAIM')),
  user_id uuid NOT NULL REFERENCES users ON DELETE CASCADE,
  new_email text CHECK ((kind = 'EMAIL') = (new_email IS NOT NULL)),
  created_at timestamptz(3) NOT NULL DEFAULT now(),
  expires_at timestamptz(3) NOT NULL,
  used_at timestamptz(3),
  replaced_at timestamptz(3)
);
CREATE INDEX mail_links_user ON mail_links (user_id, kind, created_at DESC);

CREATE TABLE outbox (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  channel text NOT NULL CHECK (channel IN ('MAIL', 'PUSH')),
  template text NOT NULL,
  to_email text,
  user_id uuid REFERENCES users ON DELETE CASCADE,
  locale text NOT NULL DEFAULT 'it',
  reply_to text,
  data jsonb NOT NULL DEFAULT '{}',
  cause text,
  dedupe_key text UNIQUE,
  created_at timestamptz(3) NOT NULL DEFAULT now(),
  send_after timestamptz(3) NOT NULL DEFAULT now(),
  sent_at timestamptz(3),
  dropped_at timestamptz(3),
  attempts integer NOT NULL DEFAULT 0,
  last_error text,
  CHECK (CASE channel WHEN 'MAIL' THEN to_email IS NOT NULL ELSE user_id IS NOT NULL END)
);
CREATE INDEX outbox_waiting ON outbox (send_after) WHERE sent_at IS NULL AND dropped_at IS NULL;
CREATE INDEX outbox_cause ON outbox (cause) WHERE sent_at IS NULL AND dropped_at IS NULL;

CREATE TABLE rate_counters (
  key text NOT NULL,
  window_start timestamptz(3) NOT NULL,
  hits integer NOT NULL DEFAULT 1,
  PRIMARY KEY (key, window_start)
);

CREATE TABLE media_files (
  path text PRIMARY KEY,
  kind text NOT NULL
    CHECK (kind IN ('reference', 'attachment', 'portfolio', 'flash', 'logo', 'cover', 'studio')),
  user_id uuid REFERENCES users ON DELETE SET NULL,
  content_type text NOT NULL,
  bytes integer NOT NULL,
  width integer NOT NULL,
  height integer NOT NULL,
  created_at timestamptz(3) NOT NULL DEFAULT now()
);

-- Artists and their public pages

CREATE TABLE page_slugs (
  slug text PRIMARY KEY CHECK (slug ~ '^[a-z0-9]+(-[a-z0-9]+)*$' AND slug <> 'cities')
);

CREATE TABLE artists (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  user_id uuid NOT NULL UNIQUE REFERENCES users ON DELETE CASCADE,
  slug text NOT NULL UNIQUE REFERENCES page_slugs ON UPDATE CASCADE,
  display_name text NOT NULL CHECK (length(display_name) BETWEEN 1 AND 120),
  city text,
  city_slug text,
  studio_name text CHECK (length(studio_name) <= 120),
  work_mode text CHECK (work_mode IN ('SOLO', 'STUDIO')),
  bio text,
  looking_for_text text CHECK (length(looking_for_text) <= 280),
  languages text[] NOT NULL DEFAULT '{}',
  logo_url text,
  cover_url text,
  instagram text,
  public_email text,
  show_public_email boolean NOT NULL DEFAULT false,
  website text,
  contacts_seen boolean NOT NULL DEFAULT false,
  style_slugs text[] NOT NULL DEFAULT '{}' CHECK (cardinality(style_slugs) <= 3),
  secondary_style_slugs text[] NOT NULL DEFAULT '{}' CHECK (cardinality(secondary_style_slugs) <= 3),
  published boolean NOT NULL DEFAULT false,
  first_published_at timestamptz(3),
  onboarded boolean NOT NULL DEFAULT false,
  timezone text NOT NULL DEFAULT 'Europe/Rome',
  search_text text NOT NULL DEFAULT '',
  -- The order of the directory. Reading every calendar for each visitor would take seconds.
  next_date timestamptz(3),
  created_at timestamptz(3) NOT NULL DEFAULT now()
);
CREATE INDEX artists_next_date ON artists (next_date, slug) WHERE published;
CREATE INDEX artists_city ON artists (city_slug, next_date, slug) WHERE published;
-- So that counting those with open books reads indexes alone.
CREATE INDEX artists_published ON artists (id) WHERE published;
CREATE INDEX artists_styles ON artists USING gin (style_slugs) WHERE published;
CREATE INDEX artists_search ON artists USING gin (search_text gin_trgm_ops) WHERE published;

CREATE TABLE artist_settings (
  artist_id uuid PRIMARY KEY REFERENCES artists ON DELETE CASCADE,
  cancellation_hours integer NOT NULL DEFAULT 48 CHECK (cancellation_hours BETWEEN 1 AND 720),
  buffer_min integer NOT NULL DEFAULT 0 CHECK (buffer_min IN (0, 30, 60)),
  max_per_day integer CHECK (max_per_day BETWEEN 1 AND 3),
  default_booking_min integer DEFAULT 180 CHECK (default_booking_min BETWEEN 30 AND 720),
  deposit_cents integer NOT NULL DEFAULT 0 CHECK (deposit_cents >= 0 AND deposit_cents % 100 = 0),
  deposit_due_hours integer DEFAULT 48 CHECK (deposit_due_hours IN (24, 48, 72)),
  confirm_on_deposit boolean NOT NULL DEFAULT true,
  release_unpaid_slot boolean NOT NULL DEFAULT true,
  via_vellora boolean NOT NULL DEFAULT false,
  auto_confirm_on_payment boolean NOT NULL DEFAULT true,
  payment_methods text[] NOT NULL DEFAULT '{}',
  payment_link text CHECK (length(payment_link) <= 200),
  payment_note text CHECK (length(payment_note) <= 300),
  currency text NOT NULL DEFAULT 'EUR' CHECK (currency IN ('EUR', 'USD', 'GBP')),
  accepts_custom boolean NOT NULL DEFAULT true,
  accepts_flash boolean NOT NULL DEFAULT true,
  accepts_cover_up boolean NOT NULL DEFAULT true,
  accepts_consultation boolean NOT NULL DEFAULT true,
  looking_for text[] NOT NULL DEFAULT '{}' CHECK (cardinality(looking_for) <= 8),
  not_accepting text[] NOT NULL DEFAULT '{}' CHECK (cardinality(not_accepting) <= 8),
  min_size_cm integer,
  min_project_cents integer,
  max_size_cm integer NOT NULL DEFAULT 300 CHECK (max_size_cm BETWEEN 1 AND 300),
  price_min_cents integer NOT NULL DEFAULT 0,
  price_max_cents integer NOT NULL DEFAULT 2000000,
  form_optional text[] NOT NULL DEFAULT '{BUDGET,PLACEMENT_PHOTO,EXTRA_NOTES}',
  responds_in_days integer NOT NULL DEFAULT 3 CHECK (responds_in_days BETWEEN 1 AND 60),
  books_open boolean NOT NULL DEFAULT true,
  books_until timestamptz(3),
  next_opening_at timestamptz(3),
  request_limit integer CHECK (request_limit > 0),
  close_at_limit boolean NOT NULL DEFAULT false,
  auto_close_when_full boolean NOT NULL DEFAULT false,
  auto_close_horizon_days integer NOT NULL DEFAULT 30,
  flash_when_books_closed boolean NOT NULL DEFAULT false,
  books_opened_at timestamptz(3),
  books_closed_at timestamptz(3),
  books_closed_by text CHECK (books_closed_by IN ('ARTIST', 'LIMIT', 'FULL')),
  notifications_off text[] NOT NULL DEFAULT '{}',
  smart_rules_off text[] NOT NULL DEFAULT '{}',
  appointment_reminder_hours integer NOT NULL DEFAULT 24 CHECK (appointment_reminder_hours IN (24, 48, 72)),
  proposal_reminder_hours integer NOT NULL DEFAULT 48 CHECK (proposal_reminder_hours IN (12, 24, 48)),
  marketing_opt_in boolean NOT NULL DEFAULT false,
  CHECK (price_min_cents >= 0 AND price_min_cents <= price_max_cents AND price_max_cents <= 2000000),
  CHECK (request_limit IS NOT NULL OR NOT close_at_limit)
);

CREATE TABLE unclaimed_profiles (
  slug text PRIMARY KEY REFERENCES page_slugs,
  display_name text NOT NULL CHECK (length(display_name) BETWEEN 1 AND 80),
  where_text text NOT NULL CHECK (length(where_text) BETWEEN 1 AND 120),
  city text,
  city_slug text,
  instagram text,
  style_slugs text[] NOT NULL DEFAULT '{}' CHECK (cardinality(style_slugs) <= 6),
  source_text text CHECK (length(source_text) <= 300),
  source_url text CHECK (length(source_url) <= 500),
  hidden_at timestamptz(3),
  artist_id uuid UNIQUE REFERENCES artists ON DELETE SET NULL,
  search_text text NOT NULL DEFAULT '',
  created_at timestamptz(3) NOT NULL DEFAULT now()
);
CREATE INDEX unclaimed_city ON unclaimed_profiles (city_slug) WHERE hidden_at IS NULL;
CREATE INDEX unclaimed_search ON unclaimed_profiles USING gin (search_text gin_trgm_ops) WHERE hidden_at IS NULL;

CREATE TABLE profile_claims (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  unclaimed_slug text NOT NULL REFERENCES unclaimed_profiles ON DELETE CASCADE,
  email text NOT NULL,
  instagram text NOT NULL,
  user_id uuid REFERENCES users ON DELETE SET NULL,
  name text,
  locale text NOT NULL DEFAULT 'it',
  status text NOT NULL DEFAULT 'PENDING' CHECK (status IN ('PENDING', 'APPROVED', 'REJECTED')),
  created_at timestamptz(3) NOT NULL DEFAULT now(),
  reviewed_at timestamptz(3),
  review_note text CHECK (length(review_note) <= 300)
);
CREATE UNIQUE INDEX profile_claims_pending ON profile_claims (unclaimed_slug, email) WHERE status = 'PENDING';
CREATE INDEX profile_claims_status ON profile_claims (status, created_at);

CREATE TABLE portfolio_items (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  artist_id uuid NOT NULL REFERENCES artists ON DELETE CASCADE,
  image_url text NOT NULL,
  alt text,
  healed boolean NOT NULL DEFAULT false,
  style_slug text,
  zone_slug text,
  size_cm integer CHECK (size_cm BETWEEN 1 AND 300),
  hours integer CHECK (hours BETWEEN 1 AND 200),
  position integer NOT NULL DEFAULT 0,
  created_at timestamptz(3) NOT NULL DEFAULT now()
);
CREATE INDEX portfolio_order ON portfolio_items (artist_id, position, created_at DESC);
CREATE INDEX portfolio_style ON portfolio_items (style_slug, created_at DESC);

CREATE TABLE flash_designs (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  artist_id uuid NOT NULL REFERENCES artists ON DELETE CASCADE,
  title text NOT NULL CHECK (length(title) BETWEEN 1 AND 120),
  image_url text,
  price_cents integer NOT NULL CHECK (price_cents BETWEEN 0 AND 2000000 AND price_cents % 100 = 0),
  size_cm integer NOT NULL CHECK (size_cm BETWEEN 1 AND 300),
  size_max_cm integer,
  placement text,
  style_slug text,
  available_until timestamptz(3),
  status text NOT NULL DEFAULT 'AVAILABLE' CHECK (status IN ('AVAILABLE', 'RESERVED', 'SOLD', 'ARCHIVED')),
  reserved_until timestamptz(3),
  archived_at timestamptz(3),
  held_by uuid,
  created_at timestamptz(3) NOT NULL DEFAULT now(),
  CHECK ((status = 'RESERVED') = (reserved_until IS NOT NULL)),
  CHECK ((status = 'ARCHIVED') = (archived_at IS NOT NULL)),
  CHECK (held_by IS NULL OR status IN ('RESERVED', 'SOLD'))
);
CREATE INDEX flash_wall ON flash_designs (artist_id, created_at DESC);
CREATE INDEX flash_board ON flash_designs (created_at DESC) WHERE status <> 'ARCHIVED';
CREATE INDEX flash_styles ON flash_designs (style_slug, created_at DESC) WHERE status <> 'ARCHIVED';
CREATE INDEX flash_held_by ON flash_designs (held_by) WHERE held_by IS NOT NULL;

CREATE TABLE wanted_posts (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  artist_id uuid NOT NULL REFERENCES artists ON DELETE CASCADE,
  title text NOT NULL CHECK (length(title) BETWEEN 1 AND 120),
  description text NOT NULL DEFAULT '' CHECK (length(description) <= 1200),
  zone_slugs text[] NOT NULL DEFAULT '{}' CHECK (cardinality(zone_slugs) <= 8),
  size_min_cm integer NOT NULL,
  size_max_cm integer NOT NULL,
  style_slugs text[] NOT NULL DEFAULT '{}' CHECK (cardinality(style_slugs) <= 3),
  mood_slugs text[] NOT NULL DEFAULT '{}',
  sessions integer NOT NULL DEFAULT 1 CHECK (sessions BETWEEN 1 AND 10),
  reduced_rate boolean NOT NULL DEFAULT false,
  price_note text CHECK (length(price_note) <= 160),
  city text,
  expires_at timestamptz(3),
  status text NOT NULL DEFAULT 'OPEN' CHECK (status IN ('OPEN', 'PAUSED')),
  created_at timestamptz(3) NOT NULL DEFAULT now(),
  CHECK (1 <= size_min_cm AND size_min_cm <= size_max_cm AND size_max_cm <= 300)
);
CREATE INDEX wanted_board ON wanted_posts (created_at DESC) WHERE status = 'OPEN';
CREATE INDEX wanted_artist ON wanted_posts (artist_id, created_at DESC);

CREATE TABLE waitlist_entries (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  artist_id uuid NOT NULL REFERENCES artists ON DELETE CASCADE,
  user_id uuid REFERENCES users ON DELETE CASCADE,
  name text NOT NULL CHECK (length(name) BETWEEN 1 AND 120),
  email text NOT NULL,
  phone text,
  locale text NOT NULL DEFAULT 'it',
  note text,
  needed_hours integer CHECK (needed_hours BETWEEN 1 AND 24),
  notice_hours integer CHECK (notice_hours BETWEEN 0 AND 720),
  created_at timestamptz(3) NOT NULL DEFAULT now(),
  notified_at timestamptz(3),
  UNIQUE (artist_id, email)
);
CREATE INDEX waitlist_user ON waitlist_entries (user_id);
CREATE INDEX waitlist_order ON waitlist_entries (artist_id, created_at);

CREATE TABLE conventions (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  name text NOT NULL,
  name_key text NOT NULL,
  city text NOT NULL,
  city_slug text NOT NULL,
  venue text,
  cover_url text,
  starts_at timestamptz(3) NOT NULL,
  ends_at timestamptz(3),
  edition text,
  tagline text,
  lineup_complete boolean NOT NULL DEFAULT false
);
CREATE INDEX conventions_start ON conventions (starts_at);

-- Studios

CREATE TABLE studios (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  slug text NOT NULL UNIQUE,
  name text NOT NULL CHECK (length(name) BETWEEN 2 AND 80),
  city text NOT NULL DEFAULT '',
  city_slug text,
  address text CHECK (length(address) <= 160),
  bio text CHECK (length(bio) <= 500),
  published boolean NOT NULL DEFAULT false,
  cover_url text,
  logo_url text,
  public_email text,
  phone text,
  instagram text,
  website text,
  timezone text NOT NULL DEFAULT 'Europe/Rome',
  accepts_studio_requests boolean NOT NULL DEFAULT true,
  auto_suggest_artist boolean NOT NULL DEFAULT true,
  shared_calendar boolean NOT NULL DEFAULT true,
  stations_enabled boolean NOT NULL DEFAULT false,
  guest_management boolean NOT NULL DEFAULT true,
  prevent_conflicts boolean NOT NULL DEFAULT true,
  allow_direct_artist_requests boolean NOT NULL DEFAULT true,
  notifications_off text[] NOT NULL DEFAULT '{}',
  created_by uuid REFERENCES users ON DELETE SET NULL,
  created_at timestamptz(3) NOT NULL DEFAULT now(),
  closed_at timestamptz(3)
);

CREATE TABLE studio_members (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  studio_id uuid NOT NULL REFERENCES studios ON DELETE CASCADE,
  user_id uuid REFERENCES users ON DELETE CASCADE,
  email text NOT NULL,
  name text NOT NULL CHECK (length(name) BETWEEN 1 AND 120),
  role text NOT NULL CHECK (role IN ('OWNER', 'MANAGER', 'RECEPTION', 'ARTIST', 'GUEST')),
  status text NOT NULL CHECK (status IN ('INVITED', 'ACTIVE')),
  title text,
  split_kind text CHECK (split_kind IN ('PERCENT', 'CHAIR_RENT', 'FLAT_PER_SESSION')),
  split_value integer,
  invite_hash text UNIQUE,
  invite_expires_at timestamptz(3),
  invited_at timestamptz(3),
  joined_at timestamptz(3),
  CHECK ((status = 'ACTIVE') = (user_id IS NOT NULL)),
  UNIQUE (studio_id, email),
  UNIQUE (studio_id, user_id)
);
CREATE INDEX studio_members_email ON studio_members (email) WHERE status = 'INVITED';

CREATE TABLE studio_photos (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  studio_id uuid NOT NULL REFERENCES studios ON DELETE CASCADE,
  url text NOT NULL,
  position integer NOT NULL,
  UNIQUE (studio_id, url)
);

CREATE TABLE studio_hours (
  studio_id uuid NOT NULL REFERENCES studios ON DELETE CASCADE,
  weekday integer NOT NULL CHECK (weekday BETWEEN 1 AND 7),
  start_min integer NOT NULL,
  end_min integer NOT NULL,
  CHECK (0 <= start_min AND start_min < end_min AND end_min <= 1440),
  PRIMARY KEY (studio_id, weekday)
);

CREATE TABLE stations (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  studio_id uuid NOT NULL REFERENCES studios ON DELETE CASCADE,
  name text NOT NULL CHECK (length(name) BETWEEN 1 AND 40),
  label text CHECK (length(label) <= 40),
  position integer NOT NULL,
  active boolean NOT NULL DEFAULT true
);
CREATE UNIQUE INDEX stations_name ON stations (studio_id, lower(btrim(name)));

CREATE TABLE studio_guests (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  studio_id uuid NOT NULL REFERENCES studios ON DELETE CASCADE,
  member_id uuid REFERENCES studio_members ON DELETE SET NULL,
  name text NOT NULL CHECK (length(name) BETWEEN 2 AND 80),
  city text CHECK (length(city) <= 80),
  email text,
  starts_at timestamptz(3) NOT NULL,
  ends_at timestamptz(3) NOT NULL CHECK (ends_at >= starts_at),
  station_id uuid REFERENCES stations ON DELETE SET NULL,
  works text[] NOT NULL DEFAULT '{}',
  slots_total integer CHECK (slots_total BETWEEN 1 AND 60),
  created_at timestamptz(3) NOT NULL DEFAULT now()
);
CREATE INDEX studio_guests_dates ON studio_guests (studio_id, ends_at);

-- Projects and the exchange with an artist

CREATE TABLE projects (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  public_token text NOT NULL UNIQUE,
  owner_id uuid REFERENCES users ON DELETE SET NULL,
  status text NOT NULL DEFAULT 'DRAFT' CHECK (status IN ('DRAFT', 'SENT')),
  entry_mode text NOT NULL DEFAULT 'DISCOVERY'
    CHECK (entry_mode IN ('DISCOVERY', 'DIRECT', 'WANTED', 'FLASH', 'STUDIO')),
  target_artist_id uuid REFERENCES artists ON DELETE SET NULL,
  target_studio_id uuid REFERENCES studios ON DELETE SET NULL,
  target_member_id uuid REFERENCES studio_members ON DELETE SET NULL,
  source_wanted_id uuid REFERENCES wanted_posts ON DELETE SET NULL,
  source_flash_id uuid REFERENCES flash_designs ON DELETE SET NULL,
  source_copy jsonb,
  origin_city text,
  origin_city_slug text,
  zone_slugs text[] NOT NULL DEFAULT '{}',
  size_scope text CHECK (size_scope IN ('ONE', 'SEPARATE')),
  size_cm integer CHECK (size_cm BETWEEN 1 AND 300),
  size_by_zone jsonb,
  style_slugs text[] NOT NULL DEFAULT '{}' CHECK (cardinality(style_slugs) <= 3),
  style_unsure boolean NOT NULL DEFAULT false,
  mood_slugs text[] NOT NULL DEFAULT '{}',
  budget_band text CHECK (budget_band IN ('UPTO_300', 'B300_600', 'B600_1200', 'OVER_1200', 'UNKNOWN')),
  time_window text
    CHECK (time_window IN ('ASAP', 'WITHIN_1_MONTH', 'WITHIN_3_MONTHS', 'WITHIN_6_MONTHS', 'FLEXIBLE')),
  pref_days integer[] NOT NULL DEFAULT '{}',
  pref_time text CHECK (pref_time IN ('MORNING', 'AFTERNOON')),
  radius_km integer CHECK (radius_km IN (0, 50, 150, 1200)),
  has_existing_tattoo boolean,
  concept_text text CHECK (length(concept_text) <= 2000),
  notes text CHECK (length(notes) <= 2000),
  title text CHECK (length(title) <= 80),
  contact_name text CHECK (length(contact_name) <= 120),
  contact_email text,
  contact_phone text CHECK (length(contact_phone) <= 40),
  contact_locale text NOT NULL DEFAULT 'it',
  created_at timestamptz(3) NOT NULL DEFAULT now(),
  sent_at timestamptz(3),
  CHECK ((status = 'SENT') = (sent_at IS NOT NULL))
);
CREATE INDEX projects_owner ON projects (owner_id, created_at DESC);

CREATE TABLE project_references (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  project_id uuid NOT NULL REFERENCES projects ON DELETE CASCADE,
  url text NOT NULL,
  name text NOT NULL DEFAULT '',
  kind text NOT NULL CHECK (kind IN ('REFERENCE', 'ZONE_PHOTO')),
  position bigint GENERATED ALWAYS AS IDENTITY
);
CREATE UNIQUE INDEX one_zone_photo ON project_references (project_id) WHERE kind = 'ZONE_PHOTO';
CREATE INDEX project_references_order ON project_references (project_id, position);

CREATE TABLE submissions (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  project_id uuid NOT NULL REFERENCES projects ON DELETE CASCADE,
  artist_id uuid NOT NULL REFERENCES artists ON DELETE CASCADE,
  state text NOT NULL DEFAULT 'NEW'
    CHECK (state IN ('NEW', 'INFO_REQUESTED', 'QUOTED', 'ACCEPTED', 'DECLINED', 'PASSED', 'WITHDRAWN')),
  state_before text,
  received_at timestamptz(3) NOT NULL DEFAULT now(),
  responded_at timestamptz(3),
  booked_at timestamptz(3),
  closed_at timestamptz(3),
  question text,
  question_preset text,
  asked_at timestamptz(3),
  answer_text text,
  answer_attachments text[] NOT NULL DEFAULT '{}',
  answered_at timestamptz(3),
  change_requested_at timestamptz(3),
  decline_reason text,
  decline_note text CHECK (length(decline_note) <= 300),
  suggest_alternatives boolean NOT NULL DEFAULT false,
  passed_from uuid REFERENCES submissions ON DELETE SET NULL,
  removed_at timestamptz(3),
  artist_read bigint NOT NULL DEFAULT 0,
  client_read bigint NOT NULL DEFAULT 0,
  UNIQUE (project_id, artist_id)
);
CREATE INDEX submissions_list ON submissions (artist_id, state, received_at DESC) WHERE removed_at IS NULL;
ALTER TABLE flash_designs ADD FOREIGN KEY (held_by) REFERENCES submissions ON DELETE SET NULL;

CREATE TABLE proposals (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  submission_id uuid NOT NULL REFERENCES submissions ON DELETE CASCADE,
  price_cents integer CHECK (price_cents BETWEEN 0 AND 2000000),
  estimated_hours integer CHECK (estimated_hours BETWEEN 1 AND 200),
  sessions integer CHECK (sessions BETWEEN 0 AND 3),
  note text CHECK (length(note) <= 600),
  sent_at timestamptz(3) NOT NULL DEFAULT now(),
  deposit_cents integer NOT NULL DEFAULT 0,
  deposit_due_hours integer,
  release_unpaid boolean NOT NULL DEFAULT false,
  payment_link text,
  payment_methods text[] NOT NULL DEFAULT '{}',
  payment_note text,
  cancellation_hours integer
);
CREATE INDEX proposals_newest ON proposals (submission_id, sent_at DESC);
CREATE INDEX proposals_sent ON proposals (sent_at);

CREATE TABLE offered_dates (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  proposal_id uuid NOT NULL REFERENCES proposals ON DELETE CASCADE,
  submission_id uuid NOT NULL REFERENCES submissions ON DELETE CASCADE,
  starts_at timestamptz(3) NOT NULL,
  ends_at timestamptz(3) NOT NULL CHECK (ends_at > starts_at),
  status text NOT NULL DEFAULT 'OFFERED' CHECK (status IN ('OFFERED', 'CHOSEN', 'WITHDRAWN')),
  from_gap boolean NOT NULL DEFAULT false,
  previous_state text
);
CREATE INDEX offered_dates_request ON offered_dates (submission_id, status, starts_at);

CREATE TABLE thread_items (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  seq bigint GENERATED ALWAYS AS IDENTITY UNIQUE,
  submission_id uuid NOT NULL REFERENCES submissions ON DELETE CASCADE,
  kind text NOT NULL,
  side text NOT NULL CHECK (side IN ('CLIENT', 'ARTIST')),
  text text CHECK (length(text) <= 2000),
  attachments text[] NOT NULL DEFAULT '{}',
  data jsonb,
  client_message_id text CHECK (length(client_message_id) <= 40),
  created_at timestamptz(3) NOT NULL DEFAULT now(),
  UNIQUE (submission_id, side, client_message_id)
);
CREATE INDEX thread_order ON thread_items (submission_id, seq);

CREATE TABLE studio_requests (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  studio_id uuid NOT NULL REFERENCES studios ON DELETE CASCADE,
  project_id uuid NOT NULL UNIQUE REFERENCES projects ON DELETE CASCADE,
  state text NOT NULL DEFAULT 'UNASSIGNED' CHECK (state IN ('UNASSIGNED', 'ASSIGNED', 'ARCHIVED')),
  source text NOT NULL CHECK (source IN ('DIRECT', 'STUDIO')),
  received_at timestamptz(3) NOT NULL DEFAULT now(),
  assigned_at timestamptz(3),
  archived_at timestamptz(3),
  archive_reason text,
  assignee_id uuid REFERENCES studio_members ON DELETE SET NULL,
  assigned_by_name text,
  submission_id uuid REFERENCES submissions ON DELETE SET NULL
);
CREATE INDEX studio_requests_list ON studio_requests (studio_id, state, received_at);

-- Calendar

CREATE TABLE calendar_entries (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  person_id uuid NOT NULL REFERENCES users ON DELETE CASCADE,
  kind text NOT NULL CHECK (kind IN ('BOOKING', 'BLOCK')),
  status text NOT NULL DEFAULT 'CONFIRMED'
    CHECK (status IN ('PENDING', 'CONFIRMED', 'CANCELLED', 'COMPLETED')),
  starts_at timestamptz(3) NOT NULL,
  ends_at timestamptz(3) NOT NULL CHECK (ends_at > starts_at),
  span tstzrange GENERATED ALWAYS AS (tstzrange(starts_at, ends_at, '[)')) STORED,
  forced boolean NOT NULL DEFAULT false,
  removed_at timestamptz(3),
  notes text CHECK (length(notes) <= 2000),
  studio_id uuid REFERENCES studios ON DELETE SET NULL,
  station_id uuid REFERENCES stations ON DELETE SET NULL,
  submission_id uuid REFERENCES submissions ON DELETE SET NULL,
  offered_date_id uuid REFERENCES offered_dates ON DELETE SET NULL,
  client_name text,
  client_email text,
  client_phone text,
  client_user_id uuid REFERENCES users ON DELETE SET NULL,
  client_gone boolean NOT NULL DEFAULT false,
  title text,
  price_cents integer,
  cancellation_hours integer,
  calendar_key text UNIQUE,
  reschedule_requested_at timestamptz(3),
  cancelled_at timestamptz(3),
  cancel_reason text,
  deposit_state text NOT NULL DEFAULT 'NONE' CHECK (deposit_state IN ('NONE', 'DUE', 'PAID_VERIFIED')),
  deposit_cents integer NOT NULL DEFAULT 0,
  deposit_link text,
  deposit_due_at timestamptz(3),
  deposit_release boolean NOT NULL DEFAULT false,
  created_at timestamptz(3) NOT NULL DEFAULT now(),
  CHECK (kind = 'BOOKING' OR (status = 'CONFIRMED' AND client_name IS NULL AND submission_id IS NULL)),
  CONSTRAINT person_free EXCLUDE USING gist (person_id WITH =, span WITH &&)
    WHERE (status <> 'CANCELLED' AND removed_at IS NULL AND NOT forced),
  CONSTRAINT station_free EXCLUDE USING gist (station_id WITH =, span WITH &&)
    WHERE (station_id IS NOT NULL AND status <> 'CANCELLED' AND removed_at IS NULL AND NOT forced)
);
CREATE UNIQUE INDEX one_booking_per_date ON calendar_entries (offered_date_id) WHERE status <> 'CANCELLED';
CREATE INDEX calendar_person ON calendar_entries USING gist (person_id, span);
CREATE INDEX calendar_studio ON calendar_entries USING gist (studio_id, span) WHERE studio_id IS NOT NULL;
CREATE INDEX calendar_submission ON calendar_entries (submission_id, starts_at);
CREATE INDEX calendar_client ON calendar_entries (client_email, starts_at);
CREATE INDEX calendar_client_user ON calendar_entries (client_user_id, starts_at);
CREATE INDEX calendar_client_gone ON calendar_entries (ends_at) WHERE client_gone;
CREATE INDEX calendar_coming ON calendar_entries (starts_at) WHERE kind = 'BOOKING' AND status IN ('PENDING', 'CONFIRMED');
CREATE INDEX calendar_deposits ON calendar_entries (deposit_due_at) WHERE deposit_state = 'DUE' AND status = 'PENDING';

CREATE TABLE busy_times (
  person_id uuid NOT NULL REFERENCES users ON DELETE CASCADE,
  external_id text NOT NULL,
  starts_at timestamptz(3) NOT NULL,
  ends_at timestamptz(3) NOT NULL,
  all_day boolean NOT NULL DEFAULT false,
  title text NOT NULL DEFAULT '',
  id uuid NOT NULL UNIQUE DEFAULT gen_random_uuid(),
  PRIMARY KEY (person_id, external_id)
);
CREATE INDEX busy_times_span ON busy_times (person_id, starts_at, ends_at);

CREATE TABLE working_hours (
  person_id uuid NOT NULL REFERENCES users ON DELETE CASCADE,
  weekday integer NOT NULL CHECK (weekday BETWEEN 1 AND 7),
  start_min integer NOT NULL,
  end_min integer NOT NULL,
  work text NOT NULL DEFAULT 'CUSTOM',
  label text,
  CHECK (0 <= start_min AND start_min < end_min AND end_min <= 1440),
  PRIMARY KEY (person_id, weekday)
);

CREATE TABLE unavailable_periods (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  person_id uuid NOT NULL REFERENCES users ON DELETE CASCADE,
  starts_on date NOT NULL,
  ends_on date NOT NULL CHECK (ends_on >= starts_on AND ends_on <= starts_on + 365),
  note text CHECK (length(note) <= 120)
);
CREATE INDEX unavailable_dates ON unavailable_periods (person_id, ends_on);

CREATE TABLE work_windows (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  artist_id uuid NOT NULL REFERENCES artists ON DELETE CASCADE,
  kind text NOT NULL CHECK (kind IN ('GUEST_SPOT', 'CONVENTION')),
  title text NOT NULL CHECK (length(title) BETWEEN 1 AND 120),
  city text,
  city_slug text,
  venue text CHECK (length(venue) <= 120),
  starts_at timestamptz(3),
  ends_at timestamptz(3),
  date_label text,
  walk_ins boolean NOT NULL DEFAULT false,
  flash_only boolean NOT NULL DEFAULT false,
  created_at timestamptz(3) NOT NULL DEFAULT now(),
  CHECK (ends_at >= starts_at),
  CHECK (kind = 'CONVENTION' OR city IS NOT NULL)
);
CREATE INDEX work_windows_artist ON work_windows (artist_id, ends_at);
CREATE INDEX work_windows_board ON work_windows (kind, ends_at);
CREATE INDEX work_windows_city ON work_windows (city_slug, ends_at);

CREATE TABLE open_slots (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  artist_id uuid NOT NULL REFERENCES artists ON DELETE CASCADE,
  kind text NOT NULL DEFAULT 'SLOT' CHECK (kind IN ('SLOT', 'HOURS')),
  window_id uuid REFERENCES work_windows ON DELETE CASCADE,
  starts_at timestamptz(3) NOT NULL,
  ends_at timestamptz(3) NOT NULL CHECK (ends_at > starts_at),
  note text,
  status text NOT NULL DEFAULT 'OPEN' CHECK (status IN ('OPEN', 'FILLED', 'CLOSED')),
  created_at timestamptz(3) NOT NULL DEFAULT now(),
  CHECK ((kind = 'HOURS') = (window_id IS NOT NULL))
);
CREATE UNIQUE INDEX open_slots_once ON open_slots (artist_id, starts_at, ends_at) WHERE kind = 'SLOT' AND status = 'OPEN';
CREATE UNIQUE INDEX open_slots_day ON open_slots (window_id, starts_at);
CREATE INDEX open_slots_board ON open_slots (starts_at) WHERE status = 'OPEN';

CREATE TABLE open_slot_claims (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  open_slot_id uuid NOT NULL REFERENCES open_slots ON DELETE CASCADE,
  name text NOT NULL CHECK (length(name) BETWEEN 2 AND 80),
  email text NOT NULL,
  phone text,
  locale text NOT NULL DEFAULT 'it',
  note text CHECK (length(note) <= 500),
  user_id uuid REFERENCES users ON DELETE SET NULL,
  created_at timestamptz(3) NOT NULL DEFAULT now(),
  UNIQUE (open_slot_id, email)
);

CREATE TABLE calendar_links (
  artist_id uuid PRIMARY KEY REFERENCES artists ON DELETE CASCADE,
  feed_key text NOT NULL UNIQUE,
  account_email text,
  refresh_token_sealed text,
  link_state text UNIQUE,
  link_started_at timestamptz(3),
  pull_busy boolean NOT NULL DEFAULT true,
  push_events boolean NOT NULL DEFAULT true,
  last_sync_at timestamptz(3),
  last_error text
);

CREATE TABLE consents (
  entry_id uuid PRIMARY KEY REFERENCES calendar_entries ON DELETE CASCADE,
  state text NOT NULL DEFAULT 'TO_SEND' CHECK (state IN ('TO_SEND', 'SENT', 'SIGNED')),
  token text UNIQUE,
  is_minor boolean NOT NULL DEFAULT false,
  sent_at timestamptz(3),
  printed_at timestamptz(3),
  signed_at timestamptz(3)
);

-- Alerts and pre-registrations

CREATE TABLE alert_rules (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  user_id uuid REFERENCES users ON DELETE CASCADE,
  email text,
  locale text NOT NULL DEFAULT 'it',
  kind text NOT NULL
    CHECK (kind IN ('STYLE_RADAR', 'ARTIST_BOOKS', 'GUEST_SPOT_CITY', 'FLASH_AVAILABLE', 'ARTIST_CLAIMED')),
  target text NOT NULL,
  artist_id uuid REFERENCES artists ON DELETE CASCADE,
  flash_id uuid REFERENCES flash_designs ON DELETE CASCADE,
  unclaimed_slug text REFERENCES unclaimed_profiles ON DELETE CASCADE,
  style_slug text,
  radius_km integer CHECK (radius_km IN (25, 50, 100, 150)),
  city text,
  city_slug text,
  active boolean NOT NULL DEFAULT true,
  active_since timestamptz(3) NOT NULL DEFAULT now(),
  created_at timestamptz(3) NOT NULL DEFAULT now(),
  CHECK (num_nonnulls(user_id, email) = 1)
);
CREATE UNIQUE INDEX alert_rules_user ON alert_rules (user_id, kind, target) WHERE user_id IS NOT NULL;
CREATE UNIQUE INDEX alert_rules_email ON alert_rules (email, kind, target) WHERE email IS NOT NULL;
CREATE INDEX alert_rules_wake ON alert_rules (kind, target) WHERE active;
CREATE INDEX alert_rules_radar ON alert_rules (style_slug) WHERE active AND kind = 'STYLE_RADAR';

CREATE TABLE alert_events (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  user_id uuid NOT NULL REFERENCES users ON DELETE CASCADE,
  kind text NOT NULL
    CHECK (kind IN ('BOOKS_OPENED', 'NEW_FLASH', 'GUEST_SPOT', 'SLOT_OPEN', 'FLASH_AVAILABLE', 'ARTIST_CLAIMED')),
  occurred_at timestamptz(3) NOT NULL,
  artist_id uuid REFERENCES artists ON DELETE CASCADE,
  target_kind text,
  target_slug text,
  data jsonb,
  cause text NOT NULL,
  UNIQUE (user_id, occurred_at),
  UNIQUE (user_id, cause)
);

CREATE TABLE preregistrations (
  id uuid PRIMARY KEY DEFAULT gen_random_uuid(),
  token_hash text NOT NULL,
  name text NOT NULL CHECK (length(name) BETWEEN 1 AND 80),
  email text NOT NULL CHECK (length(email) <= 160),
  phone text NOT NULL,
  city text NOT NULL CHECK (length(city) BETWEEN 1 AND 80),
  instagram text,
  source text,
  privacy_at timestamptz(3) NOT NULL,
  answers jsonb NOT NULL DEFAULT '{}',
  completed_at timestamptz(3),
  trapped boolean NOT NULL DEFAULT false,
  created_at timestamptz(3) NOT NULL DEFAULT now()
);

CREATE INDEX open_books ON artist_settings (artist_id) INCLUDE (books_until) WHERE books_open;

-- When a row goes, PostgreSQL looks for all that refer to it: without an index it reads whole tables for each.
CREATE INDEX ON alert_events (artist_id) WHERE artist_id IS NOT NULL;
CREATE INDEX ON alert_rules (artist_id) WHERE artist_id IS NOT NULL;
CREATE INDEX ON alert_rules (flash_id) WHERE flash_id IS NOT NULL;
CREATE INDEX ON alert_rules (unclaimed_slug) WHERE unclaimed_slug IS NOT NULL;
CREATE INDEX ON calendar_entries (offered_date_id) WHERE offered_date_id IS NOT NULL;
CREATE INDEX ON calendar_entries (station_id) WHERE station_id IS NOT NULL;
CREATE INDEX ON media_files (user_id) WHERE user_id IS NOT NULL;
CREATE INDEX ON offered_dates (proposal_id);
CREATE INDEX ON open_slot_claims (user_id) WHERE user_id IS NOT NULL;
CREATE INDEX ON open_slots (artist_id);
CREATE INDEX ON outbox (user_id) WHERE user_id IS NOT NULL;
CREATE INDEX ON profile_claims (unclaimed_slug);
CREATE INDEX ON profile_claims (user_id) WHERE user_id IS NOT NULL;
CREATE INDEX ON projects (source_flash_id) WHERE source_flash_id IS NOT NULL;
CREATE INDEX ON projects (source_wanted_id) WHERE source_wanted_id IS NOT NULL;
CREATE INDEX ON projects (target_artist_id) WHERE target_artist_id IS NOT NULL;
CREATE INDEX ON projects (target_member_id) WHERE target_member_id IS NOT NULL;
CREATE INDEX ON projects (target_studio_id) WHERE target_studio_id IS NOT NULL;
CREATE INDEX ON studio_guests (member_id) WHERE member_id IS NOT NULL;
CREATE INDEX ON studio_guests (station_id) WHERE station_id IS NOT NULL;
CREATE INDEX ON studio_members (user_id) WHERE user_id IS NOT NULL;
CREATE INDEX ON studio_requests (assignee_id) WHERE assignee_id IS NOT NULL;
CREATE INDEX ON studio_requests (submission_id) WHERE submission_id IS NOT NULL;
CREATE INDEX ON studios (created_by) WHERE created_by IS NOT NULL;
CREATE INDEX ON submissions (artist_id);
CREATE INDEX ON submissions (passed_from) WHERE passed_from IS NOT NULL;
