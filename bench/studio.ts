/** A studio of 15 artists at 8 stations, with a year of appointments. */
import { randomUUID } from 'node:crypto';
import { sql } from 'drizzle-orm';
import type { FastifyInstance } from 'fastify';
import type { Database } from '../server/database/connect.ts';
import type { Settings } from '../server/settings.ts';
import { weekOf } from '../src/app/domain/calendar-days.ts';
import { get, signIn, time, type Measured } from './timing.ts';

const ROUNDS = Array.from({ length: 60 }, String);
const STUDIO = randomUUID();

export async function fillStudio(tx: Database): Promise<void> {
  await tx.execute(
    sql`INSERT INTO studios (id, slug, name, stations_enabled) VALUES (${STUDIO}, 'bench', 'Bench', true)`,
  );
  // Open day and night: the counter of a closed studio has nothing to do.
  await tx.execute(
    sql`INSERT INTO studio_hours SELECT ${STUDIO}::uuid, day, 0, 1440 FROM generate_series(1, 7) day`,
  );
  await tx.execute(sql`INSERT INTO stations (studio_id, name, position)
    SELECT ${STUDIO}, 'Station ' || n, n FROM generate_series(0, 7) n`);
  await tx.execute(sql`CREATE TEMP TABLE team ON COMMIT DROP AS
    SELECT n, gen_random_uuid() AS user_id, 'team' || n || '@example.org' AS email FROM generate_series(0, 14) n`);
  await tx.execute(sql`INSERT INTO users (id, email, name) SELECT user_id, email, 'Member ' || n FROM team`);
  await tx.execute(sql`INSERT INTO page_slugs SELECT 'member-' || n FROM team`);
  await tx.execute(
    sql`INSERT INTO artists (user_id, slug, display_name) SELECT user_id, 'member-' || n, 'Member ' || n FROM team`,
  );
  await tx.execute(sql`INSERT INTO studio_members (studio_id, user_id, email, name, role, status, joined_at)
    SELECT ${STUDIO}, user_id, email, 'Member ' || n, CASE n WHEN 0 THEN 'OWNER' ELSE 'ARTIST' END, 'ACTIVE', now() FROM team`);
  await tx.execute(sql`INSERT INTO working_hours (person_id, weekday, start_min, end_min)
    SELECT user_id, day, 0, 1440 FROM team, generate_series(1, 7) day`);
  // Two share a chair: one comes in the morning, the other one in the afternoon, for two clients each.
  await tx.execute(sql`INSERT INTO calendar_entries (person_id, kind, starts_at, ends_at, client_name, studio_id, station_id)
    SELECT user_id, 'BOOKING', begin, begin + interval '2 hours', 'Anna Neri', ${STUDIO}, stations.id
    FROM team JOIN stations ON studio_id = ${STUDIO} AND position = n % 8,
      LATERAL (
        SELECT date_trunc('day', now()) + make_interval(days => day, hours => 9 + n / 8 * 4 + hour) AS begin
        FROM generate_series(-180, 185) day, unnest(ARRAY[0, 2]) hour) AS sessions`);
}

export async function measureStudio(
  app: FastifyInstance,
  db: Database,
  settings: Settings,
): Promise<Measured[]> {
  const owner = await signIn(db, settings, 'team0@example.org');
  const [monday] = weekOf(new Date().toISOString().slice(0, 10));
  const week = `/studios/${STUDIO}/calendar?view=week&from=${monday}&groupBy=station`;
  return [
    {
      name: 'GET /studios/{id}/calendar, a week',
      ...(await time(ROUNDS, () => get(app, week, owner))),
      bareQuery: (await time(ROUNDS, () => db.execute(appointmentsOfWeek))).median,
      limit: 40,
    },
    {
      name: 'GET /studios/{id}/counter',
      ...(await time(ROUNDS, () => get(app, `/studios/${STUDIO}/counter`, owner))),
      bareQuery: (await time(ROUNDS, () => db.execute(appointmentsOfToday))).median,
      limit: 25,
    },
  ];
}

const appointmentsOfWeek = sql`
  SELECT * FROM calendar_entries JOIN users ON users.id = person_id
  WHERE studio_id = ${STUDIO} AND span && tstzrange(date_trunc('week', now()), date_trunc('week', now()) + interval '7 days')`;

const appointmentsOfToday = sql`
  SELECT * FROM calendar_entries JOIN users ON users.id = person_id
  WHERE studio_id = ${STUDIO} AND span && tstzrange(now(), date_trunc('day', now()) + interval '1 day')`;
