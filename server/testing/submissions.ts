import { randomUUID } from 'node:crypto';
import { eq } from 'drizzle-orm';
import { isoNow } from '../base/clock.ts';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';
import { artists, artistSettings, pageSlugs } from '../database/schema/artists.ts';
import { workingHours } from '../database/schema/calendar.ts';
import { projects, submissions } from '../database/schema/projects.ts';
import { openSubmission } from '../submissions/lifecycle/open.ts';
import type { Owner } from '../submissions/locked-submission.ts';
import { chooseDate } from '../submissions/proposals/client-responses.ts';
import { offerDate } from '../submissions/proposals/gap-offers.ts';
import type { Stage } from '../submissions/stages.ts';
import { readSubmissions } from '../submissions/views/submission-details.ts';

export { onDay as inDays } from '../sample/days.ts';

/** Creates an artist who works every day from 10:00 to 20:00. */
export async function newArtist(db: Database, settings: Partial<typeof artistSettings.$inferInsert> = {}) {
  const slug = `artist-${randomUUID()}`;
  const [{ userId }] = await db
    .insert(users)
    .values({ name: 'Nina Ferri', email: `${slug}@example.org` })
    .returning({ userId: users.id });
  await db.insert(pageSlugs).values({ slug });
  const [artist] = await db
    .insert(artists)
    .values({ userId, slug, displayName: 'Nina Ferri', published: true, onboarded: true })
    .returning();
  await db.insert(artistSettings).values({ artistId: artist.id, ...settings });
  await workEveryDay(db, userId);
  return artist;
}

export async function workEveryDay(db: Database, personId: string): Promise<void> {
  const week = [1, 2, 3, 4, 5, 6, 7];
  await db
    .insert(workingHours)
    .values(week.map((weekday) => ({ personId, weekday, startMin: 600, endMin: 1200 })));
}

/** Creates a project that a guest has sent. */
export async function newProject(db: Database, answers: Partial<typeof projects.$inferInsert> = {}) {
  const [project] = await db
    .insert(projects)
    .values({
      publicToken: randomUUID(),
      status: 'SENT',
      sentAt: isoNow(),
      title: 'Lupo sul braccio',
      zoneSlugs: ['avambraccio-sx'],
      styleSlugs: ['fineline'],
      sizeCm: 12,
      contactName: 'Marta Rossi',
      contactEmail: 'marta@example.org',
      ...answers,
    })
    .returning();
  return project;
}

/** Creates a project and sends it to this artist. */
export async function newRequest(
  db: Database,
  artist: { id: string },
  answers: Partial<typeof projects.$inferInsert> = {},
) {
  const project = await newProject(db, answers);
  const id = await db.transaction((tx) => openSubmission(tx, project, artist.id));
  return { id, project, where: eq(submissions.id, id) };
}

/** The artist offers the client a date, and the client chooses it. */
export async function agreeOn(
  db: Database,
  artist: Owner,
  { id, where }: Awaited<ReturnType<typeof newRequest>>,
  startsAt: string,
): Promise<void> {
  await chooseDate(db, where, await offerDate(db, artist, id, { startsAt, durationMin: 120 }));
}

export async function stageOfRequest(db: Database, id: string): Promise<Stage | undefined> {
  const [request] = await readSubmissions(db, eq(submissions.id, id));
  return request?.stage;
}
