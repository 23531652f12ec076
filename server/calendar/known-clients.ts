import { and, desc, eq, isNotNull } from 'drizzle-orm';
import type { KnownClient } from '../../contract/calendar.ts';
import { foldAccents } from '../../src/app/domain/slug.ts';
import { isPast } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { isKept } from './entries.ts';

const MOST = 10;

/**
 * People whose name begins like this and who have an appointment with the artist, or had one: only their contacts
 * are the artist's to see. Who came last stands first.
 */
export async function findClients(db: Database, personId: string, typed: string): Promise<KnownClient[]> {
  const beginning = foldAccents(typed.trim());
  if (!beginning) return [];
  const { clientName, clientEmail, clientPhone, clientUserId, submissionId, startsAt } = calendarEntries;
  const appointments = await db
    .select({
      name: clientName,
      email: clientEmail,
      phone: clientPhone,
      clientUserId,
      submissionId,
      startsAt,
    })
    .from(calendarEntries)
    .where(
      and(
        eq(calendarEntries.personId, personId),
        eq(calendarEntries.kind, 'BOOKING'),
        isKept,
        isNotNull(clientName),
      ),
    )
    .orderBy(desc(startsAt));
  const people = Map.groupBy(
    appointments.filter(({ name }) => foldAccents(name ?? '').startsWith(beginning)),
    ({ clientUserId, email, name }) => clientUserId ?? email ?? foldAccents(name ?? ''),
  );
  return [...people.values()].slice(0, MOST).map((theirs) => ({
    name: theirs[0].name ?? '',
    email: theirs.find(({ email }) => email)?.email ?? null,
    phone: theirs.find(({ phone }) => phone)?.phone ?? null,
    submissionId: theirs.find(({ submissionId }) => submissionId)?.submissionId ?? null,
    projectCount: new Set(theirs.flatMap(({ submissionId }) => submissionId ?? [])).size,
    lastAppointmentAt: theirs.find(({ startsAt }) => isPast(startsAt))?.startsAt ?? null,
  }));
}
