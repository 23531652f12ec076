-- One row for each table of the first schema, as a server stored them before any other migration.
INSERT INTO users (id, email, name, password_hash) VALUES
  ('00000001-0000-4000-8000-000000000000', 'ada@example.org', 'Ada', 'scrypt$'), ('00000002-0000-4000-8000-000000000000', 'bea@example.org', 'Bea', NULL);
INSERT INTO sessions (user_id, expires_at) VALUES ('00000002-0000-4000-8000-000000000000', '2027-01-01');
INSERT INTO push_devices (token, platform, user_id) VALUES ('phone', 'IOS', '00000002-0000-4000-8000-000000000000');
INSERT INTO mail_links (token_hash, kind, user_id, expires_at) VALUES ('hash', 'RESET', '00000002-0000-4000-8000-000000000000', '2027-01-01');
INSERT INTO outbox (channel, template, to_email, data, attempts) VALUES
  ('MAIL', 'project-sent', 'guest@example.org', '{"token": "project"}', 1);
INSERT INTO rate_counters (key, window_start) VALUES ('signIn:ada', '2026-12-24');
INSERT INTO media_files (path, kind, content_type, bytes, width, height) VALUES
  ('/media/0-720.webp', 'portfolio', 'image/webp', 1, 720, 900);

INSERT INTO page_slugs (slug) VALUES ('ada'), ('unclaimed');
INSERT INTO artists (id, user_id, slug, display_name, published, style_slugs) VALUES
  ('00000003-0000-4000-8000-000000000000', '00000001-0000-4000-8000-000000000000', 'ada', 'Ada', true, '{fineline}');
INSERT INTO artist_settings (artist_id, deposit_cents, looking_for) VALUES ('00000003-0000-4000-8000-000000000000', 10000, '{Fineline}');
INSERT INTO unclaimed_profiles (slug, display_name, where_text) VALUES ('unclaimed', 'Eva', 'Parma');
INSERT INTO profile_claims (unclaimed_slug, email, instagram) VALUES ('unclaimed', 'eva@example.org', 'eva');
INSERT INTO portfolio_items (artist_id, image_url) VALUES ('00000003-0000-4000-8000-000000000000', '/media/0-720.webp');
INSERT INTO flash_designs (id, artist_id, title, price_cents, size_cm) VALUES ('00000013-0000-4000-8000-000000000000', '00000003-0000-4000-8000-000000000000', 'Rosa', 12000, 8);
INSERT INTO wanted_posts (artist_id, title, size_min_cm, size_max_cm) VALUES ('00000003-0000-4000-8000-000000000000', 'Felce', 25, 30);
INSERT INTO waitlist_entries (artist_id, name, email) VALUES ('00000003-0000-4000-8000-000000000000', 'Ugo', 'ugo@example.org');
INSERT INTO conventions (name, name_key, city, city_slug, starts_at, ends_at) VALUES
  ('Fiera', 'fiera', 'Bologna', 'bologna', '2027-01-10', '2027-01-12');

INSERT INTO studios (id, slug, name) VALUES ('00000004-0000-4000-8000-000000000000', 'ago', 'Ago');
INSERT INTO studio_members (id, studio_id, user_id, email, name, role, status) VALUES
  ('00000005-0000-4000-8000-000000000000', '00000004-0000-4000-8000-000000000000', '00000001-0000-4000-8000-000000000000', 'ada@example.org', 'Ada', 'OWNER', 'ACTIVE');
INSERT INTO studio_photos (position, studio_id, url) VALUES (0, '00000004-0000-4000-8000-000000000000', '/media/0-720.webp');
INSERT INTO studio_hours (studio_id, weekday, start_min, end_min) VALUES ('00000004-0000-4000-8000-000000000000', 1, 600, 1260);
INSERT INTO stations (position, id, studio_id, name) VALUES (0, '00000006-0000-4000-8000-000000000000', '00000004-0000-4000-8000-000000000000', 'Specchio');
INSERT INTO studio_guests (studio_id, name, starts_at, ends_at) VALUES ('00000004-0000-4000-8000-000000000000', 'Luka', '2027-01-02', '2027-01-07');

INSERT INTO projects (id, public_token, owner_id, status, sent_at) VALUES
  ('00000007-0000-4000-8000-000000000000', 'project', '00000002-0000-4000-8000-000000000000', 'SENT', '2026-12-01'), ('00000008-0000-4000-8000-000000000000', 'for the studio', NULL, 'SENT', '2026-12-01');
INSERT INTO project_references (project_id, url, kind) VALUES ('00000007-0000-4000-8000-000000000000', '/media/0-720.webp', 'REFERENCE');
INSERT INTO submissions (id, project_id, artist_id, state) VALUES ('00000009-0000-4000-8000-000000000000', '00000007-0000-4000-8000-000000000000', '00000003-0000-4000-8000-000000000000', 'QUOTED');
INSERT INTO proposals (id, submission_id, price_cents) VALUES ('00000010-0000-4000-8000-000000000000', '00000009-0000-4000-8000-000000000000', 38000);
INSERT INTO offered_dates (proposal_id, submission_id, starts_at, ends_at) VALUES
  ('00000010-0000-4000-8000-000000000000', '00000009-0000-4000-8000-000000000000', '2027-01-04 12:00', '2027-01-04 15:00');
INSERT INTO thread_items (submission_id, kind, side) VALUES ('00000009-0000-4000-8000-000000000000', 'BRIEF_RECEIVED', 'CLIENT');
INSERT INTO studio_requests (studio_id, project_id, state, source) VALUES ('00000004-0000-4000-8000-000000000000', '00000008-0000-4000-8000-000000000000', 'UNASSIGNED', 'STUDIO');

INSERT INTO calendar_entries (id, person_id, kind, starts_at, ends_at, client_name) VALUES
  ('00000011-0000-4000-8000-000000000000', '00000001-0000-4000-8000-000000000000', 'BOOKING', '2027-01-05 10:00', '2027-01-05 14:00', 'Sara');
INSERT INTO consents (entry_id) VALUES ('00000011-0000-4000-8000-000000000000');
INSERT INTO working_hours (person_id, weekday, start_min, end_min) VALUES ('00000001-0000-4000-8000-000000000000', 2, 600, 1140);
INSERT INTO unavailable_periods (person_id, starts_on, ends_on) VALUES ('00000001-0000-4000-8000-000000000000', '2027-02-02', '2027-02-11');
INSERT INTO work_windows (title, city, city_slug, artist_id, kind, starts_at, ends_at) VALUES
  ('Ago', 'Roma', 'roma', '00000003-0000-4000-8000-000000000000', 'GUEST_SPOT', '2027-03-01', '2027-03-04');
INSERT INTO open_slots (id, artist_id, kind, starts_at, ends_at) VALUES
  ('00000012-0000-4000-8000-000000000000', '00000003-0000-4000-8000-000000000000', 'SLOT', '2027-01-06 15:30', '2027-01-06 17:30');
INSERT INTO open_slot_claims (open_slot_id, name, email) VALUES ('00000012-0000-4000-8000-000000000000', 'Bianca', 'bianca@example.org');
INSERT INTO calendar_links (feed_key, artist_id) VALUES ('key', '00000003-0000-4000-8000-000000000000');
INSERT INTO busy_times (person_id, external_id, starts_at, ends_at) VALUES
  ('00000001-0000-4000-8000-000000000000', 'google', '2027-01-07 10:00', '2027-01-07 11:00');

INSERT INTO alert_rules (user_id, kind, target, style_slug, radius_km, city_slug) VALUES
  ('00000002-0000-4000-8000-000000000000', 'STYLE_RADAR', 'fineline|milano|50', 'fineline', 50, 'milano');
INSERT INTO alert_events (user_id, kind, artist_id, cause, occurred_at) VALUES
  ('00000002-0000-4000-8000-000000000000', 'BOOKS_OPENED', '00000003-0000-4000-8000-000000000000', 'books', '2026-12-01');
INSERT INTO preregistrations (token_hash, name, email, phone, city, privacy_at) VALUES
  ('hash', 'Iacopo', 'iacopo@example.org', '+39', 'Vicenza', '2026-12-01');
