/**
 * Measures searches for artists and for free dates in a marketplace of 50,000 artists. Needs a PostgreSQL server in
 * `TEST_DATABASE_URL`, on which it creates a temporary database:
 *
 *   node scripts/postgres.mjs -- node bench/matches.ts
 */
import { randomUUID } from 'node:crypto';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { sql } from 'drizzle-orm';
import { drizzle } from 'drizzle-orm/node-postgres';
import type { FastifyInstance } from 'fastify';
import pg from 'pg';
import { buildApp } from '../server/app.ts';
import { readSettings } from '../server/base/settings.ts';
import { connectToServer, type Connection, type Database } from '../server/database/connect.ts';
import { BODY_ZONES } from '../src/app/domain/catalog/body-map.ts';
import { CITIES } from '../src/app/domain/catalog/cities.ts';
import { STYLES } from '../src/app/domain/catalog/styles.ts';
import { fillStudios, measureStudio } from './studio.ts';
import { get, signIn, time, type Measured } from './timing.ts';

const ARTISTS = 50_000;
const ROUNDS = 60;

export async function measureMatches(server: string): Promise<Measured[]> {
  const name = `vellora_bench_${randomUUID().replaceAll('-', '')}`;
  await withPgClient(server, (client) => client.query(`CREATE DATABASE ${name}`));
  const address = new URL(server);
  address.pathname = `/${name}`;
  const connection = await connectToServer(address.href);
  try {
    await connection.buildIndexes();
    await withPgClient(address.href, (client) => fill(drizzle(client)));
    return await measure(connection);
  } finally {
    await connection.close();
    await withPgClient(server, (client) => client.query(`DROP DATABASE ${name} WITH (FORCE)`));
  }
}

/** Runs `work` on a connection that has no query timeouts, unlike the product's own. */
async function withPgClient(server: string, work: (client: pg.Client) => Promise<unknown>): Promise<void> {
  const client = new pg.Client({ connectionString: server });
  await client.connect();
  await work(client).finally(() => client.end());
}

/** Inserts artists from all over Italy, most of them in the larger cities, each with a year of appointments. */
async function fill(db: Database): Promise<void> {
  const italian = CITIES.filter(({ country }) => country === 'IT');
  const larger = ['milano', 'roma', 'torino', 'napoli', 'bologna', 'firenze', 'palermo', 'genova', 'bari'];
  const cities = [...italian.map(({ slug }) => slug), ...larger.flatMap((slug) => Array(12).fill(slug))];
  const list = (values: readonly string[]) => sql`${sql.param([...values])}::text[]`;
  const oneOf = (values: readonly string[], seed: string) =>
    sql`(${list(values)})[1 + abs(hashint4(${sql.raw(seed)})) % ${values.length}]`;
  const styles = STYLES.map(({ slug }) => slug);
  const zones = BODY_ZONES.map(({ slug }) => slug);

  await db.transaction(async (tx) => {
    // All references are valid, so the foreign keys needn't be checked for 50,000 rows.
    await tx.execute(sql`SET LOCAL session_replication_role = replica`);
    await tx.execute(sql`CREATE TEMP TABLE people ON COMMIT DROP AS
      SELECT n, gen_random_uuid() AS user_id, gen_random_uuid() AS artist_id FROM generate_series(1, ${ARTISTS}::int) n`);
    await tx.execute(sql`INSERT INTO users (id, email, name)
      SELECT user_id, 'artist' || n || '@example.org', 'Artist ' || n FROM people`);
    await tx.execute(sql`INSERT INTO page_slugs SELECT 'artist-' || n FROM people`);
    await tx.execute(sql`INSERT INTO artists
        (id, user_id, slug, display_name, city, city_slug, style_slugs, secondary_style_slugs, published,
        search_text, next_date, bio)
      SELECT artist_id, user_id, 'artist-' || n, 'Artist ' || n, ${oneOf(cities, 'n')}, ${oneOf(cities, 'n')},
        ARRAY[${oneOf(styles, 'n * 3')}, ${oneOf(styles, 'n * 5')}], ARRAY[${oneOf(styles, 'n * 7')}], n % 20 > 0,
        'artist ' || n, now() + make_interval(hours => n % 700), repeat('Tatuo da dieci anni. ', 20)
      FROM people`);
    await tx.execute(sql`INSERT INTO artist_settings (artist_id, books_open, price_min_cents, looking_for, not_accepting)
      SELECT artist_id, n % 3 > 0, (n % 9) * 5000, ARRAY['Pezzi grandi', 'Dotwork'], ARRAY['Cover-up', 'Mani'] FROM people`);
    await tx.execute(sql`INSERT INTO portfolio_items (artist_id, image_url, healed, style_slug, zone_slug, position)
      SELECT artist_id, '/img/rose.webp', k = 1, ${oneOf(styles, 'n * 3 + k')}, ${oneOf(zones, 'n * 11 + k')}, k
      FROM people, generate_series(1, 6) k`);
    await tx.execute(sql`INSERT INTO working_hours (person_id, weekday, start_min, end_min)
      SELECT user_id, day, 600, 1140 FROM people, generate_series(2, 6) day`);
    await tx.execute(sql`INSERT INTO work_windows (artist_id, kind, title, city, city_slug, starts_at, ends_at)
      SELECT artist_id, 'GUEST_SPOT', 'Guest spot', ${oneOf(cities, 'n * 13')}, ${oneOf(cities, 'n * 13')},
        now() + make_interval(days => n % 400 - 300), now() + make_interval(days => n % 400 - 297)
      FROM people WHERE n % 4 = 0`);
    await tx.execute(sql`INSERT INTO work_windows (artist_id, kind, title, city, city_slug, starts_at, ends_at)
      SELECT artist_id, 'CONVENTION', 'Convention ' || n % 59, city, city,
        now() + make_interval(days => n % 59 * 7 - 200), now() + make_interval(days => n % 59 * 7 - 197)
      FROM people, LATERAL (SELECT ${oneOf(cities, 'n % 59')} AS city) AS town WHERE n % 10 = 1`);
    await tx.execute(sql`INSERT INTO open_slots (artist_id, starts_at, ends_at)
      SELECT artist_id, day, day + interval '3 hours'
      FROM people, LATERAL (SELECT now() + make_interval(hours => n % 900 - 300) AS day) AS days WHERE n % 5 = 0`);
    await tx.execute(sql`INSERT INTO flash_designs (artist_id, title, price_cents, size_cm, style_slug, status, created_at)
      SELECT artist_id, 'Flash ' || k, 12000, 9, ${oneOf(styles, 'n * 3 + k')}, CASE k WHEN 1 THEN 'SOLD' ELSE 'AVAILABLE' END,
        now() - make_interval(mins => n * k)
      FROM people, generate_series(1, 4) k`);
    await tx.execute(sql`INSERT INTO wanted_posts (artist_id, title, size_min_cm, size_max_cm, created_at)
      SELECT artist_id, 'Wanted', 10, 20, now() - make_interval(mins => n) FROM people WHERE n % 6 = 0`);
    await tx.execute(sql`INSERT INTO calendar_entries (person_id, kind, starts_at, ends_at, client_name)
      SELECT user_id, 'BOOKING', day, day + interval '5 hours', 'Anna'
      FROM people, LATERAL (
        SELECT date_trunc('day', now()) + make_interval(days => (n % 14) + 14 * week, hours => 9 + n % 5) AS day
        FROM generate_series(0, 25) week) AS days`);
    // One artist has worked every day for three years.
    await tx.execute(sql`INSERT INTO calendar_entries (person_id, kind, starts_at, ends_at, client_name)
      SELECT user_id, 'BOOKING', begin, begin + interval '3 hours', 'Anna'
      FROM people, LATERAL (
        SELECT date_trunc('day', now()) + make_interval(days => day, hours => hour) AS begin
        FROM generate_series(-1095, 30) day, unnest(ARRAY[16, 19]) hour) AS sessions
      WHERE n = 7`);
    await fillStudios(tx);
  });
  // Does what autovacuum does on a live server. Runs twice, because the first run skips tables that autovacuum is
  // working on. Otherwise counting the rows of those tables would take three times as long.
  for (let time = 0; time < 2; time++) await db.execute(sql`VACUUM ANALYZE`);
}

async function measure({ db }: Connection): Promise<Measured[]> {
  const env = {
    DATA_DIR: join(tmpdir(), 'vellora-bench'),
    SESSION_SECRET: 'only for measuring, never for people',
  };
  const settings = { ...readSettings(env), rateLimits: false, logLevel: 'silent' as const };
  const app = await buildApp({ settings, db });
  try {
    const tokens = await makeProjects(app);
    const artist = await signIn(db, settings, 'artist7@example.org');
    return [
      {
        name: 'GET /projects/{token}/matches',
        ...(await time(tokens, (token) => get(app, `/projects/${token}/matches`))),
        bareQuery: (await time(tokens, (token) => db.execute(nearestArtists(token)))).median,
        limit: 60,
      },
      ...(await measureDirectory(app, db)),
      ...(await measureBoards(app, db)),
      {
        name: 'GET /studio/calendar, a month',
        ...(await time(tokens, () => get(app, `/studio/calendar?view=month&from=${thisMonth()}`, artist))),
        bareQuery: (await time(tokens, () => db.execute(appointmentsOfMonth))).median,
        limit: 25,
      },
      {
        name: 'GET /studio/calendar/times',
        ...(await time(tokens, () => get(app, `/studio/calendar/times?durationMin=120`, artist))),
        bareQuery: (await time(tokens, () => db.execute(nextAppointments))).median,
        limit: 15,
      },
      ...(await measureStudio(app, db, settings)),
    ];
  } finally {
    await app.close();
  }
}

/** Measures the first page of the directory, with and without filters. */
async function measureDirectory(app: FastifyInstance, db: Database): Promise<Measured[]> {
  const queries = ['', '?style=blackwork', '?city=Milano', '?q=artist 77', '?availability=books_open'];
  const near = '?availability=on_platform&sort=near&withinKm=100&lat=45.46&lng=9.19&pageSize=5';
  const rounds = Array.from({ length: ROUNDS }, String);
  const measured: Measured[] = [];
  for (const query of [...queries, near]) {
    measured.push({
      name: `GET /artists${query}`,
      ...(await time(rounds, () => get(app, `/artists${query}`))),
      bareQuery: (await time(rounds, () => db.execute(firstArtists))).median,
      limit: 30,
    });
  }
  measured.push({
    name: 'GET /artists/cities',
    ...(await time(rounds, () => get(app, '/artists/cities?sort=count'))),
    bareQuery: (await time(rounds, () => db.execute(artistsByCity))).median,
    limit: 20,
  });
  return measured;
}

/** Measures the public boards: flash designs, wanted posts, walk-ins, guest spots and conventions. */
async function measureBoards(app: FastifyInstance, db: Database): Promise<Measured[]> {
  const rounds = Array.from({ length: ROUNDS }, String);
  const measured: Measured[] = [];
  for (const path of [
    '/flash?includeSold=true',
    '/flash?includeSold=true&style=blackwork',
    '/wanted',
    '/walk-ins?from=Milano',
    '/walk-ins/count?from=Milano',
    '/guest-spots?from=Milano',
    '/guest-spots?from=Milano&city=Roma&style=blackwork',
    '/guest-spots/cities',
    '/events?kind=CONVENTION&from=Milano',
  ]) {
    measured.push({
      name: `GET ${path}`,
      ...(await time(rounds, () => get(app, path))),
      bareQuery: (await time(rounds, () => db.execute(newestDesigns))).median,
      limit: 30,
    });
  }
  return measured;
}

/** Creates typical briefs, with large and small cities, short and long distances, and one or two styles. */
async function makeProjects(app: FastifyInstance): Promise<string[]> {
  const origins = ['Milano', 'Roma', 'Bologna', 'Napoli', 'Lecco', 'Siena'];
  const tokens: string[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const pick = <T>(values: readonly T[]) => values[round % values.length];
    const created = await app.inject({
      method: 'POST',
      url: '/api/projects',
      payload: { origin: { city: pick(origins) } },
    });
    const { publicToken } = created.json<{ publicToken: string }>();
    const styles = [STYLES[round % STYLES.length].slug, STYLES[(round * 5 + 1) % STYLES.length].slug];
    await app.inject({
      method: 'PATCH',
      url: `/api/projects/${publicToken}`,
      payload: {
        zoneSlugs: [BODY_ZONES[round].slug],
        sizeCm: 12,
        styleSlugs: styles.slice(round % 2),
        radiusKm: pick([50, 150, 1200]),
        budgetBand: 'B300_600',
        timeWindow: 'WITHIN_3_MONTHS',
      },
    });
    tokens.push(publicToken);
  }
  return tokens;
}

/** Baseline: the artists in the project's own city and style, which any ranking must at least read. */
const nearestArtists = (token: string) => sql`
  SELECT artists.*, artist_settings.* FROM projects
  JOIN artists ON published AND city_slug = origin_city_slug AND artists.style_slugs && projects.style_slugs
  JOIN artist_settings ON artist_id = artists.id
  WHERE public_token = ${token} LIMIT 200`;

const firstArtists = sql`
  SELECT *, (SELECT count(*) FROM artists WHERE published) FROM artists JOIN artist_settings ON artist_id = id
  WHERE published ORDER BY next_date, slug LIMIT 18`;

const newestDesigns = sql`
  SELECT * FROM flash_designs JOIN artists ON artists.id = artist_id JOIN artist_settings USING (artist_id)
  WHERE published AND status <> 'ARCHIVED' ORDER BY flash_designs.created_at DESC LIMIT 500`;

const artistsByCity = sql`SELECT city_slug, count(*) FROM artists WHERE published GROUP BY city_slug`;

const nextAppointments = sql`
  SELECT * FROM calendar_entries JOIN users ON users.id = person_id
  WHERE email = 'artist7@example.org' AND span && tstzrange(now(), now() + interval '7 days')`;

const thisMonth = () => `${new Date().toISOString().slice(0, 7)}-01`;

const appointmentsOfMonth = sql`
  SELECT * FROM calendar_entries JOIN users ON users.id = person_id
  WHERE email = 'artist7@example.org'
    AND span && tstzrange(date_trunc('month', now()), date_trunc('month', now()) + interval '1 month')`;

if (import.meta.main) {
  const server = process.env['TEST_DATABASE_URL'];
  if (!server) throw new Error('Set TEST_DATABASE_URL to the URL of a PostgreSQL server.');
  console.table(await measureMatches(server));
}
