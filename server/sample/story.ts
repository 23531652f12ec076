/** Creates sample requests by running the real business logic, step by step, as if days went by. */
import { eq, sql } from 'drizzle-orm';
import type { DraftCreateBody, DraftPatch } from '../../contract/projects.ts';
import type { DeclineReason } from '../../contract/shared.ts';
import { createDraft, updateDraft } from '../areas/projects/drafts.ts';
import { sendProject } from '../areas/projects/sending.ts';
import { DAY, isPast, isoNow, minutesBetween } from '../base/clock.ts';
import { freeTime } from '../calendar/availability.ts';
import type { Database } from '../database/connect.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { offeredDates, projects, submissions, threadItems } from '../database/schema/projects.ts';
import { setAppointmentStatus } from '../submissions/appointments/appointments.ts';
import { declineRequests, passToColleague } from '../submissions/lifecycle/declining.ts';
import type { Owner } from '../submissions/locked-submission.ts';
import { chooseDate, requestChange, withdraw } from '../submissions/proposals/client-responses.ts';
import { propose } from '../submissions/proposals/proposals.ts';
import { answerQuestion, ask } from '../submissions/proposals/questions.ts';
import { onDay } from './days.ts';

/** Context that each step of a sample request receives. */
interface Scene {
  readonly tx: Database;
  readonly artist: Owner;
  /** Id of the request. */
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

/** Offers a free time on each of `dates` days, starting `inDays` days from today. */
export const proposes =
  (
    euros: number,
    hours: number,
    { dates = 2, inDays = 5, note }: { dates?: number; inDays?: number; note?: string } = {},
  ): Step =>
  async ({ tx, artist, id }) => {
    const durationMin = hours * 60;
    const from = Date.parse(onDay(inDays, 0));
    const span = { start: from, end: from + 40 * DAY };
    const free = await freeTime(tx, artist.userId, span, durationMin);
    const days = new Map(
      free.map(({ start }) => [new Date(start).toDateString(), new Date(start).toISOString()]),
    );
    const slots = [...days.values()].slice(0, dates).map((startsAt) => ({ startsAt, durationMin }));
    await propose(tx, artist, id, {
      priceCents: euros * 100,
      estimatedHours: hours,
      sessions: 1,
      slots,
      note,
    });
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
 * Lets days go by: moves everything that has been said and done about the project into the past. Appointments
 * move only with `appointmentToo`, as if they had taken place meanwhile.
 */
export const daysPass =
  (days: number, { appointmentToo = false } = {}): Step =>
  async ({ tx, id }) => {
    const past = pastOf(tx, id);
    // The extra minutes vary the time of day of the messages.
    await past.moveTalk(`${days} days 73 minutes`);
    if (appointmentToo) await past.moveAppointments(`${days} days`);
  };

/** Moves the history of the project into the past, so that it ends at `hour` in Italy, today or yesterday. */
async function settleAt(tx: Database, id: string, hour: number): Promise<void> {
  const today = onDay(0, hour);
  const minutes = minutesBetween(isPast(today) ? today : onDay(-1, hour), isoNow());
  await pastOf(tx, id).moveTalk(`${minutes} minutes`);
}

/** Returns functions that move the history of the request's project into the past. */
function pastOf(tx: Database, id: string) {
  const project = sql`(SELECT project_id FROM submissions WHERE id = ${id})`;
  const ofRequests = sql`submission_id IN (SELECT id FROM submissions WHERE project_id = ${project})`;
  const move = (table: string, columns: string[], by: string, rows = ofRequests) => {
    const older = columns.map((column) => `${column} = ${column} - interval '${by}'`);
    return tx.execute(sql`UPDATE ${sql.raw(table)} SET ${sql.raw(older.join())} WHERE ${rows}`);
  };
  /** Moves a time that is stored in the conversation. */
  const moveTold = (field: 'startsAt' | 'dueAt', by: string) => {
    const moment = sql`(data ->> ${field})::timestamptz - interval '${sql.raw(by)}'`;
    const text = sql`to_char((${moment}) AT TIME ZONE 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"')`;
    return tx.execute(sql`
      UPDATE thread_items SET data = data || jsonb_build_object(${field}::text, ${text})
      WHERE ${ofRequests} AND data ->> ${field} IS NOT NULL`);
  };
  return {
    async moveTalk(by: string): Promise<void> {
      await move('projects', ['created_at', 'sent_at'], by, sql`id = ${project}`);
      await move('submissions', SUBMISSION_MOMENTS, by, sql`project_id = ${project}`);
      await move('proposals', ['sent_at'], by);
      await move('thread_items', ['created_at'], by);
      await move('calendar_entries', ['created_at', 'told_at', 'deposit_due_at'], by);
      await moveTold('dueAt', by);
    },
    async moveAppointments(by: string): Promise<void> {
      await moveTold('startsAt', by);
      await move('calendar_entries', ['starts_at', 'ends_at'], by);
      await move('offered_dates', ['starts_at', 'ends_at'], by);
    },
  };
}

const SUBMISSION_MOMENTS = [
  'received_at',
  'responded_at',
  'booked_at',
  'closed_at',
  'asked_at',
  'answered_at',
  'change_requested_at',
];

export interface Story {
  /** Account that owns the project. If absent, a guest sends it. */
  readonly ownerId?: string;
  readonly client: { readonly name: string; readonly email: string; readonly phone?: string };
  readonly entry?: DraftCreateBody;
  readonly brief: Partial<DraftPatch>;
  /** The steps with each artist, in order. */
  readonly artists: readonly (readonly [Owner, ...Step[]])[];
}

const LAST_HOURS = [19.25, 16.75, 21.5, 17.25, 20.75, 15.5, 18.25];

/**
 * Creates the requests of a story. `place` is its position in the list, and decides at which hour it ends.
 */
export async function tell(
  tx: Database,
  { ownerId, client, entry, brief, artists }: Story,
  place: number,
): Promise<void> {
  const { id, publicToken } = await createDraft(tx, { origin: { city: 'Milano' }, ...entry }, null);
  await updateDraft(tx, publicToken, brief, null);
  if (artists.length) {
    const isOpen = !entry?.entryMode || entry.entryMode === 'DISCOVERY';
    const contact = { contactName: client.name, contactEmail: client.email, contactPhone: client.phone };
    const body = { ...contact, ...(isOpen && { artistIds: artists.map(([artist]) => artist.id) }) };
    await sendProject(tx, publicToken, body, { caller: null, locale: 'it' });
  }
  if (ownerId) await tx.update(projects).set({ ownerId, sentAsGuest: false }).where(eq(projects.id, id));
  if (!artists.length) return;

  const requests = await tx
    .select({ id: submissions.id, artistId: submissions.artistId })
    .from(submissions)
    .where(eq(submissions.projectId, id));
  for (const [artist, ...steps] of artists) {
    const request = requests.find(({ artistId }) => artistId === artist.id);
    if (!request) throw new Error('The project did not reach its artist.');
    for (const step of steps) await step({ tx, artist, id: request.id });
  }
  await settleAt(tx, requests[0].id, LAST_HOURS[place % LAST_HOURS.length]);
}
