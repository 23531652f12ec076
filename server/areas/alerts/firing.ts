/**
 * Finds the alert rules that are now fulfilled and notifies their owners. It checks the current state instead of
 * reacting to changes: a design can become available after a declined request, a withdrawal, a cancelled appointment or
 * an expired hold, and none of these needs to know about alerts.
 */
import { and, eq, gt, inArray, isNotNull, sql } from 'drizzle-orm';
import { DAY, isoNow } from '../../base/clock.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { alertEvents, alertRules } from '../../database/schema/alerts.ts';
import { artists } from '../../database/schema/artists.ts';
import { enqueueMail } from '../../outbox/enqueue.ts';
import { claimedPages, freedDesigns, openedBooks } from './awaited.ts';
import type { DueAlert } from './fulfilled.ts';
import { guestSpots, newDesigns, newOpenSlots } from './radars.ts';

/** One search per kind of event. New designs come last, as they take longest. */
const CAUSES = [guestSpots, newOpenSlots, freedDesigns, openedBooks, claimedPages, newDesigns];

/** Rules that stay active after an alert if they belong to an account. All others fire once. */
const LASTING: readonly string[] = ['STYLE_RADAR', 'GUEST_SPOT_CITY', 'ARTIST_BOOKS'];

export async function fireAlerts(db: Database): Promise<void> {
  const faults: unknown[] = [];
  for (const find of CAUSES) await fire(db, find).catch((error) => faults.push(error));
  // Thrown at the end, so that a failed search doesn't hold up the others.
  if (faults.length) throw faults[0];
}

async function fire(db: Database, find: (typeof CAUSES)[number]): Promise<void> {
  const news = Map.groupBy(await find(db), ({ cause, rule }) => `${cause} ${rule.userId ?? rule.email}`);
  for (const fulfilled of news.values()) {
    // Sends one mail per event, even if several rules match. Its unsubscribe link switches off all of them.
    const targets = fulfilled.map(({ rule }) => rule.target);
    for (const each of fulfilled) await db.transaction((tx) => tell(tx, each, targets));
  }
}

async function tell(tx: Database, due: DueAlert, targets: string[]): Promise<void> {
  const { rule, cause, event, mail } = due;
  const { id, kind, userId, email, locale } = rule;
  const waits = and(eq(alertRules.id, id), alertRules.active);
  const goesOn = userId && LASTING.includes(kind);
  const found = goesOn
    ? await tx.select({ id: alertRules.id }).from(alertRules).where(waits)
    : await tx.update(alertRules).set({ active: false }).where(waits).returning({ id: alertRules.id });
  // The owner may have switched the rule off meanwhile, or deleted the account.
  if (!found.length) return;
  if (userId && !(await addEvent(tx, { ...event, kind: mail.kind, userId, cause }))) return;
  if (userId && (await hasHeardEnough(tx, userId, due))) return;
  // Deduplicates by email address: the same person may have asked as a guest and later with an account.
  const address = userId ? await emailOf(tx, userId) : email;
  const to = userId ? { userId } : address ? { email: address, locale } : null;
  const data = { ...mail, targets, isPlain: await isUnproven(tx, event) };
  if (to) await enqueueMail(tx, { template: 'alert', to, data, dedupeKey: `${cause}:${address}` });
}

/**
 * Maximum number of mails per artist and kind of event, as artists can publish hundreds of designs. Further events only
 * appear in the list.
 */
const MOST_MAILS_A_DAY = 10;

/** Whether the account has already received the day's maximum of mails of this kind about this artist. */
async function hasHeardEnough(tx: Database, userId: string, { event, mail }: DueAlert): Promise<boolean> {
  const { userId: reader, kind: ofKind, artistId: by, occurredAt } = alertEvents;
  const today = and(eq(reader, userId), eq(ofKind, mail.kind), gt(occurredAt, isoNow(-DAY)));
  return (await tx.$count(alertEvents, and(today, eq(by, event.artistId)))) > MOST_MAILS_A_DAY;
}

async function emailOf(tx: Database, userId: string): Promise<string> {
  const [{ email }] = await tx.select({ email: users.email }).from(users).where(eq(users.id, userId));
  return email;
}

/** Whether the artist's email address is unverified. If so, links are removed from the mail's texts. */
async function isUnproven(tx: Database, { artistId }: DueAlert['event']): Promise<boolean> {
  const owner = tx.select({ id: artists.userId }).from(artists).where(eq(artists.id, artistId));
  return !(await tx.$count(users, and(inArray(users.id, owner), isNotNull(users.emailProvenAt))));
}

/** Adds the event to the account's list. Returns false if it's already there. */
async function addEvent(
  tx: Database,
  event: Omit<typeof alertEvents.$inferInsert, 'occurredAt'>,
): Promise<boolean> {
  // Timestamps are unique per account, because the list is paged by them.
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
