/** A studio's consent forms: one for each appointment that isn't cancelled. */
import { and, asc, desc, eq, isNull, ne, or, sql, type SQL } from 'drizzle-orm';
import type { Consent, ConsentsQuery } from '../../../contract/consents.ts';
import type { StudioCounts } from '../../../contract/studios.ts';
import { toDateKey } from '../../../src/app/domain/dates/day-keys.ts';
import { daysBetweenInstants } from '../../../src/app/domain/dates/days-ago.ts';
import type { LocaleCode } from '../../../src/app/domain/locales.ts';
import { shortClient } from '../../../src/app/domain/short-texts.ts';
import { CONSENT_QUESTION_KEYS } from '../../../src/app/domain/studios/consent-texts.ts';
import { DAY, instantOf } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { bookedClient } from '../../calendar/client-name.ts';
import { spanOfDays } from '../../calendar/days.ts';
import { beginsWithin, isNotCancelled } from '../../calendar/entries.ts';
import type { Span } from '../../calendar/spans.ts';
import { stylesOf, zonesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { artists } from '../../database/schema/artists.ts';
import { calendarEntries, consents } from '../../database/schema/calendar.ts';
import { projects, submissions } from '../../database/schema/projects.ts';
import { studios } from '../../database/schema/studios.ts';
import { languageAt } from '../../submissions/appointments/appointment-mails.ts';
import { isOpenStudio } from '../../workplaces/members.ts';

type StudioRow = typeof studios.$inferSelect;

export interface ConsentForm extends Consent {
  readonly studio: Pick<StudioRow, 'name' | 'address' | 'city' | 'publicEmail' | 'timezone'>;
  /** The client's language, or null if unknown. */
  readonly locale: LocaleCode | null;
}

/** The state of a form that nobody has used yet. It has no row in the database. */
export const UNTOUCHED = {
  state: 'TO_SEND',
  token: null,
  isMinor: false,
  sentAt: null,
  printedAt: null,
} as const;

const { id, startsAt, title, clientName, clientEmail, clientUserId, submissionId } = calendarEntries;

/** Matches the consent form for the studio where the appointment now takes place. */
export const isFormThere = and(eq(consents.entryId, id), eq(consents.studioId, calendarEntries.studioId));

const isSigned = eq(consents.state, 'SIGNED');
const isUnsigned = or(isNull(consents.state), ne(consents.state, 'SIGNED'));

const whereForms = (studioId: string) =>
  and(eq(calendarEntries.studioId, studioId), eq(calendarEntries.kind, 'BOOKING'), isNotCancelled);
export const whereForm = (studioId: string, formId: string) => and(whereForms(studioId), eq(id, formId));

/** How long after the appointment a signature on paper can still be recorded. */
const SIGNING_TIME = 30 * DAY;

/** Matches unsigned forms of upcoming and recent appointments. */
const unsignedSince = (today: Span) => and(beginsWithin({ start: today.start - SIGNING_TIME }), isUnsigned);

function todayIn({ timezone }: Pick<StudioRow, 'timezone'>): Span {
  return spanOfDays(timezone, toDateKey(timezone, Date.now()), 1);
}

const readForms = (db: Database, where: SQL | undefined, order = asc(startsAt)) =>
  db
    .select({
      entry: { id, startsAt, title, clientName, clientEmail, clientUserId, submissionId },
      form: consents,
      wasMinor: isKnownAsMinor(submissionId),
      artistName: sql<string>`coalesce(${artists.displayName}, ${users.name})`,
      project: { zoneSlugs: projects.zoneSlugs, styleSlugs: projects.styleSlugs, title: projects.title },
      locale: sql<LocaleCode | null>`coalesce(${projects.contactLocale}, ${languageAt(clientEmail)})`,
      studio: {
        name: studios.name,
        address: studios.address,
        city: studios.city,
        publicEmail: studios.publicEmail,
        timezone: studios.timezone,
      },
    })
    .from(calendarEntries)
    .innerJoin(studios, and(eq(studios.id, calendarEntries.studioId), isOpenStudio))
    .innerJoin(users, eq(users.id, calendarEntries.personId))
    .leftJoin(artists, eq(artists.userId, users.id))
    .leftJoin(consents, isFormThere)
    .leftJoin(submissions, eq(submissions.id, calendarEntries.submissionId))
    .leftJoin(projects, eq(projects.id, submissions.projectId))
    .where(where)
    .orderBy(order, id);

/**
 * Whether the client was marked as a minor at the latest session for the same request. New forms start with
 * this value.
 */
export const isKnownAsMinor = (request: typeof submissionId | string | null) => sql<boolean>`coalesce((
  SELECT former.is_minor FROM ${consents} AS former JOIN ${calendarEntries} AS session ON session.id = former.entry_id
  WHERE session.submission_id = ${request} ORDER BY session.starts_at DESC LIMIT 1), false)`;

type FormRow = Awaited<ReturnType<typeof readForms>>[number];

function toForm({ entry, form, wasMinor, artistName, project, studio, locale }: FormRow): ConsentForm {
  const { state, isMinor, sentAt, printedAt } = form ?? { ...UNTOUCHED, isMinor: wasMinor };
  const [style] = stylesOf(project?.styleSlugs ?? []);
  // The client can fill in the form until the day after the appointment.
  const canFill = daysBetweenInstants(entry.startsAt, Date.now(), studio.timezone) <= 1;
  return {
    id: entry.id,
    state,
    sentAt,
    printedAt,
    canSend: canFill && Boolean(entry.clientUserId ?? entry.clientEmail),
    canFill,
    isMinor,
    client: bookedClient(entry),
    zones: zonesOf(project?.zoneSlugs ?? []).map(({ name }) => name),
    style: style?.name ?? null,
    title: entry.title ?? project?.title ?? null,
    artistName,
    startsAt: entry.startsAt,
    questions: [...CONSENT_QUESTION_KEYS],
    studio,
    locale,
  };
}

export async function listForms(
  db: Database,
  studioId: string,
  { tab = 'oggi', skip = 0, take }: ConsentsQuery,
): Promise<ConsentForm[]> {
  const [studio] = await db.select().from(studios).where(eq(studios.id, studioId));
  const today = todayIn(studio);
  const rows = {
    oggi: () => readForms(db, and(whereForms(studioId), beginsWithin(today))),
    'da-stampare': () => readForms(db, and(whereForms(studioId), unsignedSince(today))),
    archivio: () => readForms(db, and(whereForms(studioId), isSigned), desc(startsAt)),
  };
  const found = rows[tab]().offset(skip);
  return (await (take ? found.limit(take) : found)).map(toForm);
}

export async function readForm(db: Database, studioId: string, formId: string): Promise<ConsentForm> {
  return found(await readForms(db, whereForm(studioId, formId)));
}

/** Returns the form for the token in the client's link. */
export async function formByToken(db: Database, token: string): Promise<ConsentForm> {
  return forClient(found(await readForms(db, and(eq(consents.token, token), isNotCancelled))));
}

/**
 * Returns the form as its client sees it. Names typed by the studio are cut to the first word, because they
 * may contain notes that the client must not read.
 */
export function forClient(form: ConsentForm): ConsentForm {
  const { client } = form;
  const { firstName } = shortClient(client.firstName);
  return { ...form, client: { ...client, firstName } };
}

function found([row]: FormRow[]): ConsentForm {
  if (!row) throw new HttpError('NOT_FOUND');
  return toForm(row);
}

/** Counts the unsigned forms by next step: send, print or sign. */
export async function countForms(
  db: Database,
  studio: Pick<StudioRow, 'id' | 'timezone'>,
): Promise<Pick<StudioCounts, 'consentsToSend' | 'consentsToPrint' | 'consentsToSign'>> {
  const today = todayIn(studio);
  const isSent = sql`coalesce(${consents.state}, 'TO_SEND') = 'SENT'`;
  // Past appointments count as waiting for a signature, even if the form was never sent or printed.
  const isPaper = sql`(${consents.printedAt} IS NOT NULL OR ${startsAt} < ${instantOf(today.start)}::timestamptz)`;
  const [counts] = await db
    .select({
      consentsToSend: sql<number>`count(*) FILTER (WHERE NOT ${isSent} AND NOT ${isPaper})::int`,
      consentsToPrint: sql<number>`count(*) FILTER (WHERE ${isSent} AND NOT ${isPaper})::int`,
      consentsToSign: sql<number>`count(*) FILTER (WHERE ${isPaper})::int`,
    })
    .from(calendarEntries)
    .leftJoin(consents, isFormThere)
    .where(and(whereForms(studio.id), unsignedSince(today)));
  return counts;
}
