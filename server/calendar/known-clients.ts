import { and, desc, eq, isNotNull, not, or, sql, type SQL } from 'drizzle-orm';
import type { KnownClient } from '../../contract/calendar.ts';
import { foldAccents } from '../../src/app/domain/slug.ts';
import { isPast } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { submissions } from '../database/schema/projects.ts';
import { isOpenRequest } from '../exchange/stages.ts';
import { isKept } from './entries.ts';

const MOST = 10;

/** Why somebody is known: an appointment, or a request without one. */
export interface Meeting {
  readonly name: string | null;
  readonly email: string | null;
  readonly phone: string | null;
  readonly clientUserId: string | null;
  readonly submissionId: string | null;
  readonly startsAt: string | null;
  /** The appointment was called off, and the request still waits for another one. */
  readonly waits: boolean;
  /** What would have kept that date. */
  readonly lateDepositCents?: number | null;
}

/**
 * People whose name begins like this and who have an appointment with the artist, or had one: only their contacts
 * are the artist's to see.
 */
export async function findClients(db: Database, personId: string, typed: string): Promise<KnownClient[]> {
  const theirs = and(eq(calendarEntries.personId, personId), beginsLike(typed));
  const appointments = typed ? await meetingsIn(db, theirs) : [];
  return clientsAmong(appointments, typed).slice(0, MOST);
}

/**
 * The clients of these appointments, the latest first. Whose date was called off may still come while the request is
 * open. The contacts of deleted accounts are kept for their one appointment alone.
 */
export function meetingsIn(db: Database, which: SQL | undefined): Promise<Meeting[]> {
  const {
    clientName,
    clientEmail,
    clientPhone,
    clientUserId,
    clientGone,
    submissionId,
    startsAt,
    cancelReason,
    depositCents,
  } = calendarEntries;
  return db
    .select({
      name: clientName,
      email: clientEmail,
      phone: clientPhone,
      clientUserId,
      submissionId,
      startsAt,
      waits: sql<boolean>`NOT ${isKept}`,
      lateDepositCents: sql<
        number | null
      >`CASE ${cancelReason} WHEN 'DEPOSIT_EXPIRED' THEN ${depositCents} END`,
    })
    .from(calendarEntries)
    .leftJoin(submissions, eq(submissions.id, submissionId))
    .where(
      and(
        which,
        eq(calendarEntries.kind, 'BOOKING'),
        or(isKept, isOpenRequest),
        isNotNull(clientName),
        not(clientGone),
      ),
    )
    .orderBy(desc(startsAt));
}

/** The same question as in `clientsAmong`, so that of years of appointments only theirs are read. */
export function beginsLike(typed: string): SQL {
  const folded = sql`lower(regexp_replace(normalize(${calendarEntries.clientName}, NFD), '[\u0300-\u036f]', '', 'g'))`;
  return sql`starts_with(${folded}, ${foldAccents(typed)})`;
}

/**
 * Everybody once whose name begins like this, in the order of the meetings. Of those with the same name, whose contacts
 * are known come first; of the others one is enough, since nobody can tell them apart.
 */
export function clientsAmong(meetings: readonly Meeting[], typed: string): KnownClient[] {
  const beginning = foldAccents(typed);
  const named = meetings.filter(({ name }) => foldAccents(name ?? '').startsWith(beginning));
  const clients = peopleAmong(named).map((theirs) => {
    const request = theirs.find(({ waits }) => waits) ?? theirs.find(isForRequest);
    const ofRequest = theirs.filter(({ submissionId }) => submissionId === request?.submissionId);
    return {
      name: theirs[0].name ?? '',
      email: theirs.find(({ email }) => email)?.email ?? null,
      phone: theirs.find(({ phone }) => phone)?.phone ?? null,
      submissionId: request?.submissionId ?? null,
      projectCount: new Set(theirs.flatMap(({ submissionId }) => submissionId ?? [])).size,
      lastAppointmentAt: theirs.find(hasTakenPlace)?.startsAt ?? null,
      lateDepositCents: ofRequest.find((each) => each.lateDepositCents)?.lateDepositCents ?? undefined,
    };
  });
  const namesakes = Map.groupBy(clients, ({ name }) => foldAccents(name));
  return [...namesakes.values()].flatMap((each) => {
    const reachable = each.filter(({ email, phone, submissionId }) => email ?? phone ?? submissionId);
    return [...reachable, ...each.filter((client) => !reachable.includes(client)).slice(0, 1)];
  });
}

const hasTakenPlace = ({ startsAt, waits }: Meeting) => startsAt !== null && isPast(startsAt) && !waits;
const isForRequest = ({ submissionId }: Meeting) => submissionId !== null;

/** The meetings of each person: they share an account, an address or a request. A name alone may be somebody else's. */
function peopleAmong(meetings: readonly Meeting[]): Meeting[][] {
  const sameAs = new Map<string, string>();
  const personOf = (mark: string): string => {
    const other = sameAs.get(mark);
    return other === undefined ? mark : personOf(other);
  };
  const marksOf = ({ clientUserId, email, submissionId }: Meeting) =>
    [clientUserId, email, submissionId].filter((mark) => mark !== null);
  for (const meeting of meetings) {
    const [first, ...others] = marksOf(meeting);
    for (const other of others) {
      if (personOf(other) !== personOf(first)) sameAs.set(personOf(other), personOf(first));
    }
  }
  const people = Map.groupBy(meetings, (meeting) => {
    const [mark] = marksOf(meeting);
    return mark === undefined ? meeting : personOf(mark);
  });
  return [...people.values()];
}
