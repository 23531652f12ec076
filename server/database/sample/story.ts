/** Lets invented clients and artists deal with each other by the real rules, as days go by. */
import { eq, sql, type SQL } from 'drizzle-orm';
import type { DraftCreateBody, DraftPatch } from '../../../contract/projects.ts';
import type { DeclineReason } from '../../../contract/shared.ts';
import { freeTime } from '../../calendar/availability.ts';
import { DAY } from '../../clock.ts';
import { setAppointmentStatus } from '../../exchange/appointments.ts';
import { chooseDate, requestChange, withdraw } from '../../exchange/choices.ts';
import { declineRequests, passToColleague } from '../../exchange/closing.ts';
import type { Owner } from '../../exchange/exchange.ts';
import { propose } from '../../exchange/proposals.ts';
import { answerQuestion, ask } from '../../exchange/questions.ts';
import { createDraft, updateDraft } from '../../projects/drafts.ts';
import { sendProject } from '../../projects/sending.ts';
import type { Database } from '../connect.ts';
import { calendarEntries } from '../schema/calendar.ts';
import { offeredDates, projects, submissions, threadItems } from '../schema/projects.ts';

/** A request on its way. */
interface Scene {
  readonly tx: Database;
  readonly artist: Owner;
  /** Of the request. */
  readonly id: string;
}
type Step = (scene: Scene) => Promise<unknown>;

const which = ({ id }: Scene) => eq(submissions.id, id);

export const asks =
  (question: string, preset: 'ZONE_PHOTO' | 'MORE_REFERENCES' | 'CLARIFY' | 'CUSTOM'): Step =>
  ({ tx, artist, id }) =>
    ask(tx, artist, id, { question, preset });

export const answers =
  (text: string, ...attachments: string[]): Step =>
  (scene) =>
    answerQuestion(scene.tx, which(scene), { text, attachments });

/** Offers the first free time of as many days, from so many days ahead on. */
export const proposes =
  (
    euros: number,
    hours: number,
    {
      dates = 2,
      inDays = 5,
      sessions = 1,
      note,
    }: { dates?: number; inDays?: number; sessions?: 1 | 2 | 3; note?: string } = {},
  ): Step =>
  async ({ tx, artist, id }) => {
    const durationMin = (hours / sessions) * 60;
    const from = Date.now() + inDays * DAY;
    const free = await freeTime(
      tx,
      artist.userId,
      { start: from, end: from + 40 * DAY },
      { minutes: durationMin },
    );
    const days = new Map(
      free.map(({ start }) => [new Date(start).toDateString(), new Date(start).toISOString()]),
    );
    const slots = [...days.values()].slice(0, dates).map((startsAt) => ({ startsAt, durationMin }));
    await propose(tx, artist, id, { priceCents: euros * 100, estimatedHours: hours, sessions, slots, note });
  };

export const chooses: Step = async (scene) => {
  const [date] = await scene.tx
    .select({ id: offeredDates.id })
    .from(offeredDates)
    .where(eq(offeredDates.submissionId, scene.id))
    .orderBy(offeredDates.startsAt);
  await chooseDate(scene.tx, which(scene), date.id);
};

export const wantsAnotherDate: Step = (scene) => requestChange(scene.tx, which(scene));
export const givesUp: Step = (scene) => withdraw(scene.tx, which(scene));

export const declines =
  (reason: DeclineReason, note?: string): Step =>
  ({ tx, artist, id }) =>
    declineRequests(tx, artist, [id], { reason, note, suggestAlternatives: true });

export const passesTo =
  (colleague: Owner, note: string): Step =>
  ({ tx, artist, id }) =>
    passToColleague(tx, artist, id, { toArtistId: colleague.id, note });

export const writes =
  (side: 'CLIENT' | 'ARTIST', text: string): Step =>
  ({ tx, id }) =>
    tx.insert(threadItems).values({ submissionId: id, side, kind: 'TEXT', text });

async function setStatus({ tx, artist, id }: Scene, status: 'CONFIRMED' | 'COMPLETED'): Promise<void> {
  const [entry] = await tx
    .select({ id: calendarEntries.id })
    .from(calendarEntries)
    .where(eq(calendarEntries.submissionId, id));
  await setAppointmentStatus(tx, artist, entry.id, status);
}
export const confirms: Step = (scene) => setStatus(scene, 'CONFIRMED');
export const completes: Step = (scene) => setStatus(scene, 'COMPLETED');

/**
 * Days go by: what was said and written about the project so far moves into the past. An appointment only
 * does when the client is to have sat meanwhile.
 */
export const later =
  (days: number, { appointmentToo = false } = {}): Step =>
  async ({ tx, id }) => {
    const project = sql`(SELECT project_id FROM submissions WHERE id = ${id})`;
    const requests = sql`(SELECT id FROM submissions WHERE project_id = ${project})`;
    const age = (table: string, columns: string[], rows: SQL) => {
      const older = columns.map((column) => `${column} = ${column} - interval '${days} days'`);
      return tx.execute(sql`UPDATE ${sql.raw(table)} SET ${sql.raw(older.join())} WHERE ${rows}`);
    };
    const ofRequests = sql`submission_id IN ${requests}`;
    /** A moment that the conversation speaks of. */
    const ageTold = (field: 'startsAt' | 'dueAt') => {
      const moment = sql`(data ->> ${field})::timestamptz - interval '${sql.raw(String(days))} days'`;
      const text = sql`to_char((${moment}) AT TIME ZONE 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"')`;
      return tx.execute(sql`
        UPDATE thread_items SET data = data || jsonb_build_object(${field}::text, ${text})
        WHERE ${ofRequests} AND data ->> ${field} IS NOT NULL`);
    };
    await age('projects', ['created_at', 'sent_at'], sql`id = ${project}`);
    await age('submissions', SUBMISSION_MOMENTS, sql`project_id = ${project}`);
    await age('proposals', ['sent_at'], ofRequests);
    await age('thread_items', ['created_at'], ofRequests);
    await age('calendar_entries', ['created_at', 'deposit_due_at'], ofRequests);
    await ageTold('dueAt');
    if (!appointmentToo) return;
    await ageTold('startsAt');
    await age('calendar_entries', ['starts_at', 'ends_at'], ofRequests);
    await age('offered_dates', ['starts_at', 'ends_at'], ofRequests);
  };

const SUBMISSION_MOMENTS = [
  ...['received_at', 'responded_at', 'booked_at', 'closed_at'],
  ...['asked_at', 'answered_at', 'change_requested_at'],
];

export interface Story {
  /** Whose account the project is in. Without one a guest sends it. */
  readonly ownerId?: string;
  readonly client: { readonly name: string; readonly email: string; readonly phone?: string };
  readonly entry?: DraftCreateBody;
  readonly brief: Partial<DraftPatch>;
  /** What happens with each artist, in this order. */
  readonly artists: readonly (readonly [Owner, ...Step[]])[];
}

export async function tell(tx: Database, { ownerId, client, entry, brief, artists }: Story): Promise<void> {
  const { id, publicToken } = await createDraft(tx, { origin: { city: 'Milano' }, ...entry }, null);
  await updateDraft(tx, publicToken, brief, null);
  if (ownerId) await tx.update(projects).set({ ownerId }).where(eq(projects.id, id));
  if (!artists.length) return;

  const isOpen = !entry?.entryMode || entry.entryMode === 'DISCOVERY';
  const contact = { contactName: client.name, contactEmail: client.email, contactPhone: client.phone };
  const body = { ...contact, ...(isOpen && { artistIds: artists.map(([artist]) => artist.id) }) };
  await sendProject(tx, publicToken, body, { caller: null, locale: 'it' });
  const requests = await tx
    .select({ id: submissions.id, artistId: submissions.artistId })
    .from(submissions)
    .where(eq(submissions.projectId, id));
  for (const [artist, ...steps] of artists) {
    const request = requests.find(({ artistId }) => artistId === artist.id);
    if (!request) throw new Error('The project did not reach its artist.');
    for (const step of steps) await step({ tx, artist, id: request.id });
  }
}
