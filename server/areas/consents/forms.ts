/** The consent forms of a studio: one for each of its appointments, for as long as that isn't called off. */
import { and, asc, desc, eq, isNull, ne, or, sql, type SQL } from 'drizzle-orm';
import type { Consent, ConsentsQuery } from '../../../contract/consents.ts';
import type { StudioCounts } from '../../../contract/studios.ts';
import { CONSENT_QUESTION_KEYS } from '../../../src/app/domain/consent-texts.ts';
import { toDateKey } from '../../../src/app/domain/day-keys.ts';
import { daysBetweenInstants } from '../../../src/app/domain/days-ago.ts';
import type { LocaleCode } from '../../../src/app/domain/locales.ts';
import { DAY, instantOf } from '../../base/clock.ts';
import { Refusal } from '../../base/errors.ts';
import { bookedClient, shortClient } from '../../calendar/client-name.ts';
import { spanOfDays } from '../../calendar/days.ts';
import { beginsWithin, isKept } from '../../calendar/entries.ts';
import type { Span } from '../../calendar/spans.ts';
import { stylesOf, zonesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { artists } from '../../database/schema/artists.ts';
import { calendarEntries, consents } from '../../database/schema/calendar.ts';
import { projects, submissions } from '../../database/schema/projects.ts';
import { studios } from '../../database/schema/studios.ts';
import { languageAt } from '../../exchange/appointment-mails.ts';
import { isOpenStudio } from '../../workplaces/members.ts';

type StudioRow = typeof studios.$inferSelect;

export interface ConsentForm extends Consent {
  readonly studio: Pick<StudioRow, 'name' | 'address' | 'city' | 'publicEmail' | 'timezone'>;
  /** The client's, when it is known. */
  readonly locale: LocaleCode | null;
}

/** What has become of a form that nobody has touched. */
export const UNTOUCHED = {
  state: 'TO_SEND',
  token: null,
  isMinor: false,
  sentAt: null,
  printedAt: null,
} as const;

const { id, startsAt, title, clientName, clientEmail, clientUserId, submissionId } = calendarEntries;

/** The form of an appointment where that takes place now. */
export const isFormThere = and(eq(consents.entryId, id), eq(consents.studioId, calendarEntries.studioId));

const isSigned = eq(consents.state, 'SIGNED');
const isUnsigned = or(isNull(consents.state), ne(consents.state, 'SIGNED'));

const formsOf = (studioId: string) =>
  and(eq(calendarEntries.studioId, studioId), eq(calendarEntries.kind, 'BOOKING'), isKept);
export const formOf = (studioId: string, formId: string) => and(formsOf(studioId), eq(id, formId));

/** So long after the appointment a signature on paper can still be recorded. */
const SIGNING_TIME = 30 * DAY;

/** What waits for a signature: the forms of coming appointments, and of those that were not long ago. */
const unsignedSince = (today: Span) => and(beginsWithin({ start: today.start - SIGNING_TIME }), isUnsigned);

function todayIn({ timezone }: Pick<StudioRow, 'timezone'>): Span {
  return spanOfDays(timezone, toDateKey(timezone, Date.now()), 1);
}

const readForms = (db: Database, which: SQL | undefined, order = asc(startsAt)) =>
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
    .where(which)
    .orderBy(order, id);

/** Whoever was a minor at a session of their tattoo is one at the next, until the desk says otherwise. */
export const isKnownAsMinor = (request: typeof submissionId | string | null) => sql<boolean>`coalesce((
  SELECT former.is_minor FROM ${consents} AS former JOIN ${calendarEntries} AS session ON session.id = former.entry_id
  WHERE session.submission_id = ${request} ORDER BY session.starts_at DESC LIMIT 1), false)`;

type Reading = Awaited<ReturnType<typeof readForms>>[number];

function toForm({ entry, form, wasMinor, artistName, project, studio, locale }: Reading): ConsentForm {
  const { state, isMinor, sentAt, printedAt } = form ?? { ...UNTOUCHED, isMinor: wasMinor };
  const [style] = stylesOf(project?.styleSlugs ?? []);
  // The day after the appointment is the last one.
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
    oggi: () => readForms(db, and(formsOf(studioId), beginsWithin(today))),
    'da-stampare': () => readForms(db, and(formsOf(studioId), unsignedSince(today))),
    archivio: () => readForms(db, and(formsOf(studioId), isSigned), desc(startsAt)),
  };
  const found = rows[tab]().offset(skip);
  return (await (take ? found.limit(take) : found)).map(toForm);
}

export async function readForm(db: Database, studioId: string, formId: string): Promise<ConsentForm> {
  return found(await readForms(db, formOf(studioId, formId)));
}

/** The form behind the link that its client has. */
export async function formByToken(db: Database, token: string): Promise<ConsentForm> {
  return forClient(found(await readForms(db, and(eq(consents.token, token), isKept))));
}

/**
 * As its client reads it. What the studio has noted beside their name is not for them, and nobody knows where it begins:
 * an initial could be that of a note.
 */
export function forClient(form: ConsentForm): ConsentForm {
  const { client } = form;
  const { firstName } = shortClient(client.firstName);
  return { ...form, client: { ...client, firstName } };
}

function found([reading]: Reading[]): ConsentForm {
  if (!reading) throw new Refusal('NOT_FOUND');
  return toForm(reading);
}

/** How many forms still have to go out, to be printed, or only to be signed. */
export async function countForms(
  db: Database,
  studio: Pick<StudioRow, 'id' | 'timezone'>,
): Promise<Pick<StudioCounts, 'consentsToSend' | 'consentsToPrint' | 'consentsToSign'>> {
  const today = todayIn(studio);
  const isSent = sql`coalesce(${consents.state}, 'TO_SEND') = 'SENT'`;
  // After the appointment only the signature is missed.
  const isPaper = sql`(${consents.printedAt} IS NOT NULL OR ${startsAt} < ${instantOf(today.start)}::timestamptz)`;
  const [counts] = await db
    .select({
      consentsToSend: sql<number>`count(*) FILTER (WHERE NOT ${isSent} AND NOT ${isPaper})::int`,
      consentsToPrint: sql<number>`count(*) FILTER (WHERE ${isSent} AND NOT ${isPaper})::int`,
      consentsToSign: sql<number>`count(*) FILTER (WHERE ${isPaper})::int`,
    })
    .from(calendarEntries)
    .leftJoin(consents, isFormThere)
    .where(and(formsOf(studio.id), unsignedSince(today)));
  return counts;
}
