/**
 * Two studios with a year of appointments: one with 15 artists at 8 stations, and one with 60 artists at 60 stations
 * and 300 requests at its desk.
 */
import { randomUUID } from 'node:crypto';
import { sql } from 'drizzle-orm';
import type { FastifyInstance } from 'fastify';
import type { Settings } from '../server/base/settings.ts';
import type { Database } from '../server/database/connect.ts';
import { BODY_ZONES } from '../src/app/domain/catalog/body-map.ts';
import { STYLES } from '../src/app/domain/catalog/styles.ts';
import { weekOf } from '../src/app/domain/dates/calendar-days.ts';
import { get, signIn, time, type Measured } from './timing.ts';

const ROUNDS = Array.from({ length: 60 }, String);

interface Studio {
  readonly id: string;
  readonly slug: string;
  readonly people: number;
  readonly stations: number;
}

const STUDIO: Studio = { id: randomUUID(), slug: 'bench', people: 15, stations: 8 };
const LARGE: Studio = { id: randomUUID(), slug: 'large', people: 60, stations: 60 };
const REQUESTS = 300;

export async function fillStudios(tx: Database): Promise<void> {
  await fillStudio(tx, STUDIO);
  await fillStudio(tx, LARGE);
  await tx.execute(sql`WITH sent AS (
      INSERT INTO projects (public_token, status, sent_at, zone_slugs, size_cm, style_slugs, budget_band, time_window)
      SELECT 'bench-' || n, 'SENT', now(), ARRAY[${oneOf(BODY_ZONES)}], 5 + n % 20, ARRAY[${oneOf(STYLES)}], 'B300_600', 'ASAP'
      FROM generate_series(1, ${REQUESTS}::int) n RETURNING id)
    INSERT INTO studio_requests (studio_id, project_id, source) SELECT ${LARGE.id}, id, 'STUDIO' FROM sent`);
}

const oneOf = (catalogue: readonly { slug: string }[]) =>
  sql`(${sql.param(catalogue.map(({ slug }) => slug))}::text[])[1 + n % ${catalogue.length}]`;

async function fillStudio(tx: Database, { id, slug, people, stations }: Studio): Promise<void> {
  await tx.execute(
    sql`INSERT INTO studios (id, slug, name, stations_enabled) VALUES (${id}, ${slug}, 'Bench', true)`,
  );
  // Open around the clock, because there is nothing to calculate for the counter of a closed studio.
  await tx.execute(
    sql`INSERT INTO studio_hours SELECT ${id}::uuid, day, 0, 1440 FROM generate_series(1, 7) day`,
  );
  await tx.execute(sql`INSERT INTO stations (studio_id, name, position)
    SELECT ${id}, 'Station ' || n, n FROM generate_series(0, ${stations - 1}::int) n`);
  await tx.execute(sql`CREATE TEMP TABLE team AS
    SELECT n, gen_random_uuid() AS user_id, gen_random_uuid() AS artist_id, ${slug}::text || n AS slug
    FROM generate_series(0, ${people - 1}::int) n`);
  await tx.execute(
    sql`INSERT INTO users (id, email, name) SELECT user_id, slug || '@example.org', 'Member ' || n FROM team`,
  );
  await tx.execute(sql`INSERT INTO page_slugs SELECT slug FROM team`);
  await tx.execute(sql`INSERT INTO artists (id, user_id, slug, display_name, style_slugs)
    SELECT artist_id, user_id, slug, 'Member ' || n, ARRAY[${oneOf(STYLES)}] FROM team`);
  await tx.execute(sql`INSERT INTO artist_settings (artist_id, books_open) SELECT artist_id, true FROM team`);
  await tx.execute(sql`INSERT INTO studio_members (studio_id, user_id, email, name, role, status, joined_at)
    SELECT ${id}, user_id, slug || '@example.org', 'Member ' || n, CASE n WHEN 0 THEN 'OWNER' ELSE 'ARTIST' END, 'ACTIVE', now()
    FROM team`);
  await tx.execute(sql`INSERT INTO working_hours (person_id, weekday, start_min, end_min)
    SELECT user_id, day, 0, 1440 FROM team, generate_series(1, 7) day`);
  // Artists who share a station work in the morning or in the afternoon, with two clients each.
  await tx.execute(sql`INSERT INTO calendar_entries (person_id, kind, starts_at, ends_at, client_name, studio_id, station_id)
    SELECT user_id, 'BOOKING', begin, begin + interval '2 hours', 'Anna Neri', ${id}, stations.id
    FROM team JOIN stations ON studio_id = ${id} AND position = n % ${stations}::int,
      LATERAL (
        SELECT date_trunc('day', now()) + make_interval(days => day, hours => 9 + n / ${stations}::int * 4 + hour) AS begin
        FROM generate_series(-180, 185) day, unnest(ARRAY[0, 2]) hour) AS sessions`);
  await tx.execute(sql`DROP TABLE team`);
}

export async function measureStudio(
  app: FastifyInstance,
  db: Database,
  settings: Settings,
): Promise<Measured[]> {
  const owner = await signIn(db, settings, `${STUDIO.slug}0@example.org`);
  const ownerOfLarge = await signIn(db, settings, `${LARGE.slug}0@example.org`);
  const [monday] = weekOf(new Date().toISOString().slice(0, 10));
  const week = `/studios/${STUDIO.id}/calendar?view=week&from=${monday}&groupBy=station`;
  return [
    {
      name: 'GET /studios/{id}/calendar, a week',
      ...(await time(ROUNDS, () => get(app, week, owner))),
      bareQuery: (await time(ROUNDS, () => db.execute(appointmentsOfWeek))).median,
      limit: 40,
    },
    {
      name: 'GET /studios/{id}/counter',
      ...(await time(ROUNDS, () => get(app, `/studios/${STUDIO.id}/counter`, owner))),
      bareQuery: (await time(ROUNDS, () => db.execute(appointmentsOfToday))).median,
      limit: 25,
    },
    {
      name: 'GET /studios/{id}/overview, 60 chairs and 300 requests',
      ...(await time(ROUNDS.slice(0, 10), () => get(app, `/studios/${LARGE.id}/overview`, ownerOfLarge))),
      bareQuery: (await time(ROUNDS, () => db.execute(waitingRequests))).median,
      limit: 200,
    },
  ];
}

const waitingRequests = sql`
  SELECT * FROM studio_requests JOIN projects ON projects.id = project_id
  WHERE studio_id = ${LARGE.id} AND state = 'UNASSIGNED'`;

const appointmentsOfWeek = sql`
  SELECT * FROM calendar_entries JOIN users ON users.id = person_id
  WHERE studio_id = ${STUDIO.id} AND span && tstzrange(date_trunc('week', now()), date_trunc('week', now()) + interval '7 days')`;

const appointmentsOfToday = sql`
  SELECT * FROM calendar_entries JOIN users ON users.id = person_id
  WHERE studio_id = ${STUDIO.id} AND span && tstzrange(now(), date_trunc('day', now()) + interval '1 day')`;
