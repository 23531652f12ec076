import { randomInt } from 'node:crypto';
import { and, eq, like, sql } from 'drizzle-orm';
import { slugify } from '../../src/app/domain/slug.ts';
import { hashPassword } from '../areas/sign-in/passwords.ts';
import type { Settings } from '../base/settings.ts';
import type { Connection, Database } from '../database/connect.ts';
import { outbox, users } from '../database/schema/accounts.ts';
import { alertEvents, alertRules } from '../database/schema/alerts.ts';
import { artists } from '../database/schema/artists.ts';
import { storeImage } from '../media/images.ts';
import { STUDIO_NAME } from './artists.ts';
import { fillCalendars, keepCalendar } from './calendars.ts';
import { onDay } from './days.ts';
import { announce, createSampleArtists, emailOf, hangWork, openStudio, SAMPLE_HOST } from './marketplace.ts';
import { welcomeNewcomers } from './newcomers.ts';
import { PHOTOS, photoFile, type SamplePhoto } from './photos.ts';
import { CLIENT, stories } from './stories.ts';
import { tell } from './story.ts';
import { fillDesk } from './studio-desk.ts';

export interface SampleAccess {
  /** The same for all sample users. Created at this start, and stored only as a hash. */
  readonly password: string;
  readonly people: readonly { readonly name: string; readonly email: string; readonly role: string }[];
}

/**
 * Fills a new embedded database with sample data, so that the first start shows a busy marketplace. A
 * database on a server, or one that contains anything, stays as it is. Stores everything or nothing.
 */
export async function fillWithSamples(
  { db, embedded }: Pick<Connection, 'db' | 'embedded'>,
  { sampleData, dataDir }: Pick<Settings, 'sampleData' | 'dataDir'>,
): Promise<SampleAccess | null> {
  if (!embedded || !sampleData || !(await isEmpty(db))) return null;
  const password = newPassword();
  const passwordHash = await hashPassword(password);
  await db.transaction((tx) => fill(tx, passwordHash, dataDir));
  const person = (name: string, role: string) => ({ name, email: emailOf(name), role });
  return {
    password,
    people: [
      person(CLIENT.name, 'cliente'),
      person('Irene Bortolan', 'tatuatrice'),
      person('Nadia Sorrenti', `titolare di ${STUDIO_NAME}`),
    ],
  };
}

/** Whether visitors see sample artists. Only sample users have an email address at `SAMPLE_HOST`. */
export async function willHoldSamples(
  { db, embedded }: Pick<Connection, 'db' | 'embedded'>,
  { sampleData }: Pick<Settings, 'sampleData'>,
): Promise<boolean> {
  const isInvented = and(eq(artists.userId, users.id), like(users.email, `%${SAMPLE_HOST}`));
  const [invented] = await db.select({ id: artists.id }).from(artists).innerJoin(users, isInvented).limit(1);
  return invented !== undefined || (embedded && sampleData && (await isEmpty(db)));
}

/** Looks at more than accounts, because guests leave projects, alerts and pre-registrations without one. */
async function isEmpty(db: Database): Promise<boolean> {
  const { rows } = await db.execute<{ used: boolean }>(sql`SELECT EXISTS (SELECT FROM users)
    OR EXISTS (SELECT FROM projects) OR EXISTS (SELECT FROM alert_rules) OR EXISTS (SELECT FROM preregistrations)
    OR EXISTS (SELECT FROM unclaimed_profiles) OR EXISTS (SELECT FROM conventions) AS used`);
  return !rows[0].used;
}

/** Short enough to copy by hand, without characters that look alike. */
function newPassword(): string {
  const letters = 'abcdefghjkmnpqrstuvwxyz23456789';
  return Array.from({ length: 12 }, () => letters[randomInt(letters.length)]).join('');
}

async function fill(tx: Database, passwordHash: string, dataDir: string): Promise<void> {
  const desk = { name: 'Paola Remondini', email: emailOf('Paola Remondini') };
  const account = { passwordHash, emailProvenAt: onDay(-90, 9) };
  const [client, reception] = await tx
    .insert(users)
    .values([
      { name: CLIENT.name, email: CLIENT.email, ...account },
      { ...desk, ...account },
    ])
    .returning({ id: users.id });

  const people = await createSampleArtists(tx, passwordHash);
  const of = (name: string) => {
    const person = people.find((each) => each.name === name);
    if (!person) throw new Error(`No sample artist is called ${name}.`);
    return person;
  };
  const designs = await hangWork(tx, people, await storePhotos(tx, dataDir));
  const seatOf = await openStudio(tx, people, { ...desk, userId: reception.id });
  await fillCalendars(tx, people, seatOf);
  await announce(tx, of);

  const cast = {
    clientId: client.id,
    artistOf: of,
    slugOf: (name: string) => of(name).slug,
    designOf: (title: string) => designs.get(title) ?? '',
  };
  for (const [place, story] of stories(cast).entries()) await tell(tx, story, place);
  await welcomeNewcomers(tx);
  await keepCalendar(tx, of('Irene Bortolan'));
  await fillDesk(tx, slugify(STUDIO_NAME));
  await tx.insert(alertRules).values([
    {
      userId: client.id,
      kind: 'ARTIST_BOOKS',
      target: of('Tommaso Ghelfi').id,
      artistId: of('Tommaso Ghelfi').id,
    },
    {
      userId: client.id,
      kind: 'STYLE_RADAR',
      target: 'fineline|milano|50',
      styleSlug: 'fineline',
      radiusKm: 50,
      city: 'Milano',
      citySlug: 'milano',
    },
  ]);
  await tx.insert(alertEvents).values([
    {
      userId: client.id,
      cause: 'sample:flash',
      kind: 'NEW_FLASH',
      artistId: of('Irene Bortolan').id,
      occurredAt: onDay(-1, 11),
      targetKind: 'FLASH',
      data: { style: { slug: 'fineline', name: 'Fineline' } },
    },
    {
      userId: client.id,
      cause: 'sample:books',
      kind: 'BOOKS_OPENED',
      artistId: of('Tommaso Ghelfi').id,
      occurredAt: onDay(-40, 18),
    },
  ]);
  // Mark the older conversations as read, and drop the emails that creating them has queued.
  await tx.execute(sql`UPDATE submissions SET
    artist_read = (SELECT max(seq) FROM thread_items WHERE submission_id = submissions.id),
    client_read = (SELECT max(seq) FROM thread_items WHERE submission_id = submissions.id)
    WHERE state NOT IN ('NEW', 'INFO_REQUESTED')`);
  await tx.delete(outbox);
}

/** Stores the photos like any upload, so that they exist in every size. */
async function storePhotos(tx: Database, dataDir: string): Promise<Map<SamplePhoto, string>> {
  const stored = PHOTOS.map(async (photo) => {
    const path = await storeImage(tx, dataDir, photoFile(photo), { kind: 'portfolio' });
    return [photo, path] as const;
  });
  return new Map(await Promise.all(stored));
}
