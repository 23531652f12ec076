import { and, desc, eq, isNotNull, not, or, sql, type SQL } from 'drizzle-orm';
import type { KnownClient } from '../../../contract/calendar.ts';
import { foldName } from '../../../src/app/domain/bookings/known-clients.ts';
import { isPast } from '../../base/clock.ts';
import { isNotCancelled } from '../../calendar/entries.ts';
import { stylesOf, zonesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { calendarEntries } from '../../database/schema/calendar.ts';
import { projects, submissions } from '../../database/schema/projects.ts';
import { readDeposits } from '../../submissions/deposits.ts';
import { PROVEN_SENDER } from '../../submissions/project-access.ts';
import { isOpenRequest } from '../../submissions/stages.ts';

const MAX_RESULTS = 10;

/** An appointment with a client, or a client's request without an appointment. */
export interface ClientRecord {
  readonly name: string | null;
  readonly email: string | null;
  readonly phone: string | null;
  /** The account that sent the request, if its email address was verified by then (`PROVEN_SENDER`). */
  readonly sender: string | null;
  readonly submissionId: string | null;
  readonly project: Pick<typeof projects.$inferSelect, 'title' | 'zoneSlugs' | 'styleSlugs'> | null;
  readonly startsAt: string | null;
  /** Whether the appointment was cancelled and the request is waiting for a new date. */
  readonly waits: boolean;
}

/**
 * Finds clients whose name starts with `typed` among the artist's appointments. Artists may not see the
 * contact details of anybody else.
 */
export async function findClients(db: Database, personId: string, typed: string): Promise<KnownClient[]> {
  const theirs = and(eq(calendarEntries.personId, personId), beginsLike(typed));
  const appointments = typed ? await clientRecordsIn(db, theirs) : [];
  const clients = clientsAmong(appointments, typed).slice(0, MAX_RESULTS);
  const depositOf = await readDeposits(
    db,
    clients.flatMap(({ submissionId }) => submissionId ?? []),
  );
  return clients.map((client) => {
    const { lateCents } = depositOf(client.submissionId ?? '');
    return lateCents ? { ...client, lateDepositCents: lateCents } : client;
  });
}

/**
 * Returns the clients of these appointments, latest appointment first. A cancelled appointment counts while
 * its request is open. Clients who have deleted their account are left out, because their contact details are
 * kept for that one appointment only.
 */
export function clientRecordsIn(db: Database, where: SQL | undefined): Promise<ClientRecord[]> {
  const { clientName, clientEmail, clientPhone, clientGone, submissionId, startsAt } = calendarEntries;
  return db
    .select({
      name: clientName,
      email: clientEmail,
      phone: clientPhone,
      sender: PROVEN_SENDER,
      submissionId,
      // Keep `zoneSlugs` first: Drizzle returns null for the whole project if the first column is null, and
      // the title can be.
      project: { zoneSlugs: projects.zoneSlugs, styleSlugs: projects.styleSlugs, title: projects.title },
      startsAt,
      waits: sql<boolean>`NOT ${isNotCancelled}`,
    })
    .from(calendarEntries)
    .leftJoin(submissions, eq(submissions.id, submissionId))
    .leftJoin(projects, eq(projects.id, submissions.projectId))
    .leftJoin(users, eq(users.id, projects.ownerId))
    .where(
      and(
        where,
        eq(calendarEntries.kind, 'BOOKING'),
        or(isNotCancelled, isOpenRequest),
        isNotNull(clientName),
        not(clientGone),
      ),
    )
    .orderBy(desc(startsAt));
}

/** Compares names in SQL as `clientsAmong` does, so that only matching appointments are loaded. */
export function beginsLike(typed: string): SQL {
  const folded = sql`lower(regexp_replace(normalize(${calendarEntries.clientName}, NFD), '[\u0300-\u036f]', '', 'g'))`;
  return sql`starts_with(replace(${folded}, '’', ''''), ${foldName(typed)})`;
}

/**
 * Returns the clients whose name starts with `typed`, in the order of `records`. Clients with the same name
 * are sorted by `rankOf`.
 */
export function clientsAmong(records: readonly ClientRecord[], typed: string): KnownClient[] {
  const beginning = foldName(typed);
  const named = records.filter(({ name }) => foldName(name ?? '').startsWith(beginning));
  const clients = [...Map.groupBy(named, personOf).values()].map((theirs) => {
    const request = theirs.find(({ waits }) => waits) ?? theirs.find(isForRequest);
    const { name, sender, email, phone } = theirs[0];
    const client: KnownClient = {
      name: name ?? '',
      email: email ?? theirs.find((each) => each.email)?.email ?? null,
      phone: phone ?? theirs.find((each) => each.phone)?.phone ?? null,
      submissionId: request?.submissionId ?? null,
      project: titleParts(request),
      projectCount: new Set(theirs.flatMap(({ submissionId }) => submissionId ?? [])).size,
      lastAppointmentAt: theirs.find(hasTakenPlace)?.startsAt ?? null,
    };
    return { client, rank: rankOf(client, sender) };
  });
  const namesakes = Map.groupBy(clients, ({ client }) => foldName(client.name));
  return [...namesakes.values()].flatMap((each) =>
    each.sort((one, other) => one.rank - other.rank).map(({ client }) => client),
  );
}

const hasTakenPlace = ({ startsAt, waits }: ClientRecord) => startsAt !== null && isPast(startsAt) && !waits;
const isForRequest = ({ submissionId }: ClientRecord) => submissionId !== null;

/**
 * Key for merging the appointments and requests of one client. A guest's request is never merged, and typed
 * entries are merged only if all their details are the same. Otherwise, a stranger could send a project under a
 * client's name and email address. The artist might then book the client's next appointment for that project,
 * and the stranger would see it.
 */
const personOf = ({ sender, submissionId, name, email, phone }: ClientRecord): string =>
  sender ?? submissionId ?? JSON.stringify([foldName(name ?? ''), email, phone]);

/**
 * Rank among clients with the same name. The most reliable one comes first, because older versions of the app
 * offer only that one.
 */
function rankOf({ submissionId, email, phone }: KnownClient, sender: string | null): number {
  if (sender) return 0;
  if (submissionId) return 2;
  return email || phone ? 1 : 3;
}

function titleParts(request: ClientRecord | undefined): KnownClient['project'] {
  if (!request?.project) return undefined;
  const { title, zoneSlugs, styleSlugs } = request.project;
  return { title, zones: zonesOf(zoneSlugs), styles: stylesOf(styleSlugs) };
}
