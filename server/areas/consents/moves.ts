/** Lets the desk send a consent form, open it at the counter, print it and mark it as signed. */
import { randomBytes } from 'node:crypto';
import { and, eq, gt, inArray, ne, sql } from 'drizzle-orm';
import type { SentConsent } from '../../../contract/consents.ts';
import { isoNow } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import type { EntryRow } from '../../calendar/entries.ts';
import type { Database } from '../../database/connect.ts';
import { calendarEntries, consents } from '../../database/schema/calendar.ts';
import { cancelQueued, enqueueMail } from '../../outbox/enqueue.ts';
import { appointmentMail, consentCause } from '../../submissions/appointments/appointment-mails.ts';
import { isKnownAsMinor, UNTOUCHED, whereForm } from './forms.ts';

type Standing = Pick<typeof consents.$inferSelect, keyof typeof UNTOUCHED>;
type Changes = Partial<typeof consents.$inferSelect>;

/**
 * Locks the appointment, and saves the changes to its form that `decide` returns. If it returns null, nothing changes.
 */
function change(
  db: Database,
  studioId: string,
  id: string,
  decide: (form: Standing, entry: EntryRow, tx: Database) => Changes | null | Promise<Changes | null>,
): Promise<Standing> {
  return db.transaction(async (tx) => {
    const [entry] = await tx
      .select()
      .from(calendarEntries)
      .where(whereForm(studioId, id))
      .for('no key update');
    if (!entry) throw new HttpError('NOT_FOUND');
    const there = and(eq(consents.entryId, id), eq(consents.studioId, studioId));
    const [form = UNTOUCHED] = await tx.select().from(consents).where(there);
    const changes = await decide(form, entry, tx);
    if (!changes) return form;
    const [changed] = await tx
      .insert(consents)
      .values({ isMinor: isKnownAsMinor(entry.submissionId), ...changes, entryId: id, studioId })
      .onConflictDoUpdate({ target: [consents.entryId, consents.studioId], set: changes })
      .returning();
    return changed;
  });
}

const newToken = () => randomBytes(24).toString('base64url');

function refuseSigned({ state }: Standing): void {
  if (state === 'SIGNED') throw new HttpError('STATE_CHANGED');
}

/** Emails the client a new link to the questionnaire. The previous link stops working. */
export async function sendForm(db: Database, studioId: string, id: string): Promise<SentConsent> {
  const sentAt = isoNow();
  await change(db, studioId, id, async (form, entry, tx) => {
    refuseSigned(form);
    const mail = await appointmentMail(tx, entry);
    if (!mail) throw new HttpError('NOT_SENDABLE');
    const token = newToken();
    const cause = consentCause(id);
    await cancelQueued(tx, cause);
    const data = { ...mail.data, path: `/consenso/${token}` };
    await enqueueMail(tx, { template: 'consent', to: mail.to, cause, data });
    return { state: 'SENT', sentAt, token };
  });
  return { sentAt };
}

/**
 * Returns the token of the client's link, so that the questionnaire can be filled in at the counter. Marks an
 * unsent form as sent.
 */
export async function openForm(db: Database, studioId: string, id: string): Promise<string | null> {
  const { token } = await change(db, studioId, id, (form) => ({
    token: form.token ?? newToken(),
    ...(form.state === 'TO_SEND' && { state: 'SENT', sentAt: isoNow() }),
  }));
  return token;
}

export async function markPrinted(db: Database, studioId: string, id: string): Promise<void> {
  await change(db, studioId, id, ({ printedAt }) => (printedAt ? null : { printedAt: isoNow() }));
}

/** Records that the client has signed on paper. The questionnaire must have been sent, opened or printed before. */
export async function markSigned(db: Database, studioId: string, id: string): Promise<void> {
  await change(db, studioId, id, ({ state, printedAt }) => {
    if (state === 'SIGNED') return null;
    if (state === 'TO_SEND' && !printedAt) throw new HttpError('STATE_CHANGED');
    return { state: 'SIGNED', signedAt: isoNow() };
  });
}

export async function setMinor(db: Database, studioId: string, id: string, isMinor: boolean): Promise<void> {
  await change(db, studioId, id, async (form, { submissionId, startsAt }, tx) => {
    refuseSigned(form);
    // Update the forms of later sessions too, because they may already have been sent.
    const isLater = and(
      sql`${calendarEntries.submissionId} = ${submissionId}`,
      gt(calendarEntries.startsAt, startsAt),
    );
    const later = tx.select({ id: calendarEntries.id }).from(calendarEntries).where(isLater);
    const isOpen = and(eq(consents.studioId, studioId), ne(consents.state, 'SIGNED'));
    await tx
      .update(consents)
      .set({ isMinor })
      .where(and(isOpen, inArray(consents.entryId, later)));
    return { isMinor };
  });
}
