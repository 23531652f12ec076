/**
 * Finds the rules whose wish has come true and tells their owners. It looks at how things stand, not at what
 * somebody has just done: a design is free again after a refusal, a withdrawal, a cancelled appointment or a
 * hold that ran out, and none of these has to remember who waits for it.
 */
import { and, eq, gt, isNotNull, lte, notExists, sql } from 'drizzle-orm';
import { areBooksOpen } from '../artists/books.ts';
import { canBeAskedFor } from '../artists/designs.ts';
import { DAY, fromNow } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';
import { alertEvents, alertRules } from '../database/schema/alerts.ts';
import { artists, artistSettings, flashDesigns, unclaimedProfiles } from '../database/schema/artists.ts';
import { projects, submissions } from '../database/schema/projects.ts';
import { NOTICES_WAIT } from '../exchange/undo.ts';
import { enqueueMail } from '../outbox/enqueue.ts';
import type { TemplateData } from '../outbox/templates.ts';

/** A rule whose wish has come true. */
interface Fulfilled {
  readonly rule: typeof alertRules.$inferSelect;
  /** What happened. Nobody hears of it twice. */
  readonly cause: string;
  readonly event: Pick<typeof alertEvents.$inferInsert, 'kind' | 'artistId' | 'targetKind' | 'data'>;
  readonly mail: TemplateData<'alert'>;
}

/** The rest follows with the next run. */
const AT_ONCE = 500;

export async function fireAlerts(db: Database): Promise<void> {
  await noteOpenings(db);
  for (const find of [freeDesigns, openedBooks, claimedPages]) {
    for (const fulfilled of await find(db)) await db.transaction((tx) => tell(tx, fulfilled));
  }
}

async function tell(tx: Database, { rule, cause, event, mail }: Fulfilled): Promise<void> {
  const { id, kind, userId, email, locale } = rule;
  // Books open again and again: whoever has an account follows them until they say otherwise.
  const goesOn = kind === 'ARTIST_BOOKS' && userId !== null;
  if (!goesOn) {
    const ended = await tx
      .update(alertRules)
      .set({ active: false })
      .where(and(eq(alertRules.id, id), alertRules.active))
      .returning({ id: alertRules.id });
    if (!ended.length) return;
  }
  if (userId && !(await addEvent(tx, { ...event, userId, cause }))) return;
  // Somebody may have asked as a guest first and with their account later.
  const address = userId ? await emailOf(tx, userId) : email;
  const to = userId ? { userId } : address ? { email: address, locale } : null;
  if (to) await enqueueMail(tx, { template: 'alert', to, data: mail, dedupeKey: `${cause}:${address}` });
}

async function emailOf(tx: Database, userId: string): Promise<string> {
  const [{ email }] = await tx.select({ email: users.email }).from(users).where(eq(users.id, userId));
  return email;
}

/** False when the person knows of it. */
async function addEvent(
  tx: Database,
  event: Omit<typeof alertEvents.$inferInsert, 'occurredAt'>,
): Promise<boolean> {
  // No two events of a person share a moment: that is how their list is read on.
  const afterLast = sql`(
    SELECT max(${alertEvents.occurredAt}) + interval '1 millisecond' FROM ${alertEvents}
    WHERE ${alertEvents.userId} = ${event.userId})`;
  const added = await tx
    .insert(alertEvents)
    .values({ ...event, occurredAt: sql`greatest(now(), ${afterLast})` })
    .onConflictDoNothing()
    .returning({ id: alertEvents.id });
  return added.length > 0;
}

const isWaitingFor = (kind: typeof alertRules.$inferSelect.kind) =>
  and(eq(alertRules.kind, kind), alertRules.active, artists.published);

const ARTIST = { id: artists.id, slug: artists.slug, name: artists.displayName };

async function freeDesigns(db: Database): Promise<Fulfilled[]> {
  const now = fromNow();
  // A refusal that is taken back at once holds the design again.
  const justClosed = db
    .select({ id: submissions.id })
    .from(submissions)
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .where(
      and(eq(projects.sourceFlashId, flashDesigns.id), gt(submissions.closedAt, fromNow(-NOTICES_WAIT))),
    );
  const rows = await db
    .select({ rule: alertRules, design: flashDesigns, artist: ARTIST })
    .from(alertRules)
    .innerJoin(flashDesigns, eq(flashDesigns.id, alertRules.flashId))
    .innerJoin(artists, eq(artists.id, flashDesigns.artistId))
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(and(isWaitingFor('FLASH_AVAILABLE'), canBeAskedFor, notExists(justClosed)))
    .limit(AT_ONCE);
  return rows.map(({ rule, design, artist }) => ({
    rule,
    cause: `flash:${design.id}:${now}`,
    event: { kind: 'FLASH_AVAILABLE', artistId: artist.id, targetKind: 'FLASH' },
    mail: { kind: 'FLASH_AVAILABLE', artist: artist.name, title: design.title, designId: design.id },
  }));
}

/** Books that were closed when followers were last told of them, and now are open. */
async function noteOpenings(db: Database): Promise<void> {
  const { booksOpen, booksUntil, booksOpenedAt, booksClosedAt } = artistSettings;
  await db
    .update(artistSettings)
    .set({ booksClosedAt: sql`${booksUntil}` })
    .where(
      and(booksOpen, lte(booksUntil, sql`now()`), sql`coalesce(${booksClosedAt} < ${booksUntil}, true)`),
    );
  await db
    .update(artistSettings)
    .set({ booksOpenedAt: sql`now()` })
    .where(
      and(areBooksOpen, isNotNull(booksClosedAt), sql`coalesce(${booksOpenedAt} < ${booksClosedAt}, true)`),
    );
}

async function openedBooks(db: Database): Promise<Fulfilled[]> {
  const { booksOpenedAt, booksUntil, smartRulesOff } = artistSettings;
  const opening = sql`(extract(epoch FROM ${booksOpenedAt}) * 1000)::bigint`;
  const cause = sql<string>`'books:' || ${artists.id} || ':' || ${opening}`;
  const told = db
    .select({ id: alertEvents.id })
    .from(alertEvents)
    .where(and(eq(alertEvents.userId, alertRules.userId), eq(alertEvents.cause, cause)));
  const rows = await db
    .select({ rule: alertRules, artist: ARTIST, until: booksUntil, cause })
    .from(artistSettings)
    .innerJoin(artists, eq(artists.id, artistSettings.artistId))
    .innerJoin(alertRules, eq(alertRules.artistId, artists.id))
    .where(
      and(
        isWaitingFor('ARTIST_BOOKS'),
        gt(booksOpenedAt, fromNow(-DAY)),
        areBooksOpen,
        lte(alertRules.activeSince, booksOpenedAt),
        sql`'BOOKS_OPENING' <> ALL (${smartRulesOff})`,
        notExists(told),
      ),
    )
    .limit(AT_ONCE);
  return rows.map(({ rule, artist, until, cause }) => ({
    rule,
    cause,
    event: { kind: 'BOOKS_OPENED', artistId: artist.id, data: until ? { until } : null },
    mail: { kind: 'BOOKS_OPENED', artist: artist.name, slug: artist.slug, until },
  }));
}

async function claimedPages(db: Database): Promise<Fulfilled[]> {
  const rows = await db
    .select({ rule: alertRules, artist: ARTIST })
    .from(alertRules)
    .innerJoin(unclaimedProfiles, eq(unclaimedProfiles.slug, alertRules.unclaimedSlug))
    .innerJoin(artists, eq(artists.id, unclaimedProfiles.artistId))
    .where(isWaitingFor('ARTIST_CLAIMED'))
    .limit(AT_ONCE);
  return rows.map(({ rule, artist }) => ({
    rule,
    cause: `claimed:${artist.id}`,
    event: { kind: 'ARTIST_CLAIMED', artistId: artist.id },
    mail: { kind: 'ARTIST_CLAIMED', artist: artist.name, slug: artist.slug },
  }));
}
