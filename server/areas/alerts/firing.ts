/**
 * Finds the rules whose wish has come true and tells their owners. It looks at how things stand, not at what
 * somebody has just done: a design is free again after a refusal, a withdrawal, a cancelled appointment or a
 * hold that ran out, and none of these has to remember who waits for it.
 */
import { and, eq, gt, inArray, isNotNull, sql } from 'drizzle-orm';
import { DAY, fromNow } from '../../base/clock.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { alertEvents, alertRules } from '../../database/schema/alerts.ts';
import { artists } from '../../database/schema/artists.ts';
import { enqueueMail } from '../../outbox/enqueue.ts';
import { claimedPages, freeDesigns, openedBooks } from './awaited.ts';
import type { Fulfilled } from './fulfilled.ts';
import { guestSpots, newDesigns, openTimes } from './radars.ts';

/** Each finds the rules that one kind of news is for. New designs have the most to compare and come last. */
const CAUSES = [guestSpots, openTimes, freeDesigns, openedBooks, claimedPages, newDesigns];

/** What somebody with an account goes on watching. All else happens once. */
const LASTING: readonly string[] = ['STYLE_RADAR', 'GUEST_SPOT_CITY', 'ARTIST_BOOKS'];

export async function fireAlerts(db: Database): Promise<void> {
  const faults: unknown[] = [];
  for (const find of CAUSES) await fire(db, find).catch((error) => faults.push(error));
  // Only now: no kind of news waits for another one.
  if (faults.length) throw faults[0];
}

async function fire(db: Database, find: (typeof CAUSES)[number]): Promise<void> {
  const news = Map.groupBy(await find(db), ({ cause, rule }) => `${cause} ${rule.userId ?? rule.email}`);
  for (const fulfilled of news.values()) {
    // However many rules match, one mail goes out, and whoever has enough of it ends all of them.
    const targets = fulfilled.map(({ rule }) => rule.target);
    for (const each of fulfilled) await db.transaction((tx) => tell(tx, each, targets));
  }
}

async function tell(tx: Database, { rule, cause, event, mail }: Fulfilled, targets: string[]): Promise<void> {
  const { id, kind, userId, email, locale } = rule;
  const waits = and(eq(alertRules.id, id), alertRules.active);
  const goesOn = userId && LASTING.includes(kind);
  const found = goesOn
    ? await tx.select({ id: alertRules.id }).from(alertRules).where(waits)
    : await tx.update(alertRules).set({ active: false }).where(waits).returning({ id: alertRules.id });
  // Its owner may have ended it meanwhile, or deleted the account.
  if (!found.length) return;
  if (userId && !(await addEvent(tx, { ...event, userId, cause }))) return;
  if (userId && (await hasHeardEnough(tx, userId, event))) return;
  // Somebody may have asked as a guest first and with their account later.
  const address = userId ? await emailOf(tx, userId) : email;
  const to = userId ? { userId } : address ? { email: address, locale } : null;
  const data = { ...mail, targets, isPlain: await isUnproven(tx, event) };
  if (to) await enqueueMail(tx, { template: 'alert', to, data, dedupeKey: `${cause}:${address}` });
}

/** Anybody can publish designs by the hundred. What comes after the first ones stands in the list of events. */
const MOST_MAILS_A_DAY = 10;

/** Whether an artist has had that many mails of this kind written to the account today, besides this event. */
async function hasHeardEnough(tx: Database, userId: string, { kind, artistId }: Fulfilled['event']) {
  const { userId: reader, kind: ofKind, artistId: by, occurredAt } = alertEvents;
  const today = and(eq(reader, userId), eq(ofKind, kind), gt(occurredAt, fromNow(-DAY)));
  return (await tx.$count(alertEvents, and(today, eq(by, artistId)))) > MOST_MAILS_A_DAY;
}

async function emailOf(tx: Database, userId: string): Promise<string> {
  const [{ email }] = await tx.select({ email: users.email }).from(users).where(eq(users.id, userId));
  return email;
}

/** The artist's address may be anybody's, and their name read like a link. */
async function isUnproven(tx: Database, { artistId }: Fulfilled['event']): Promise<boolean> {
  const owner = tx.select({ id: artists.userId }).from(artists).where(eq(artists.id, artistId));
  return !(await tx.$count(users, and(inArray(users.id, owner), isNotNull(users.emailProvenAt))));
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
