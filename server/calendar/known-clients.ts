import { and, desc, eq, isNotNull, sql, type SQL } from 'drizzle-orm';
import type { KnownClient } from '../../contract/calendar.ts';
import { foldAccents } from '../../src/app/domain/slug.ts';
import { isPast } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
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

/** The clients of these appointments, the latest first. */
export function meetingsIn(db: Database, which: SQL | undefined): Promise<Meeting[]> {
  const { clientName, clientEmail, clientPhone, clientUserId, submissionId, startsAt } = calendarEntries;
  return db
    .select({
      name: clientName,
      email: clientEmail,
      phone: clientPhone,
      clientUserId,
      submissionId,
      startsAt,
    })
    .from(calendarEntries)
    .where(and(which, eq(calendarEntries.kind, 'BOOKING'), isKept, isNotNull(clientName)))
    .orderBy(desc(startsAt));
}

/** The same question as in `clientsAmong`, so that of years of appointments only theirs are read. */
export function beginsLike(typed: string): SQL {
  const folded = sql`lower(regexp_replace(normalize(${calendarEntries.clientName}, NFD), '[\u0300-\u036f]', '', 'g'))`;
  return sql`starts_with(${folded}, ${foldAccents(typed)})`;
}

/** Everybody once whose name begins like this, in the order of the meetings. */
export function clientsAmong(meetings: readonly Meeting[], typed: string): KnownClient[] {
  const beginning = foldAccents(typed);
  const people = Map.groupBy(
    meetings.filter(({ name }) => foldAccents(name ?? '').startsWith(beginning)),
    ({ clientUserId, email, name }) => clientUserId ?? email ?? foldAccents(name ?? ''),
  );
  return [...people.values()].map((theirs) => ({
    name: theirs[0].name ?? '',
    email: theirs.find(({ email }) => email)?.email ?? null,
    phone: theirs.find(({ phone }) => phone)?.phone ?? null,
    submissionId: theirs.find(({ submissionId }) => submissionId)?.submissionId ?? null,
    projectCount: new Set(theirs.flatMap(({ submissionId }) => submissionId ?? [])).size,
    lastAppointmentAt: theirs.find(({ startsAt }) => startsAt && isPast(startsAt))?.startsAt ?? null,
  }));
}
