import { and, eq, sql } from 'drizzle-orm';
import { toDateKey } from '../../../src/app/domain/dates/day-keys.ts';
import { hasEmail, isOver, type EntryRow } from '../../calendar/entries.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { artists } from '../../database/schema/artists.ts';
import { studios } from '../../database/schema/studios.ts';
import type { ChangedAppointment } from '../../outbox/request-templates.ts';
import { membersWith, tellMembers } from '../../outbox/studio-notices.ts';
import { isOpenStudio } from '../../workplaces/members.ts';
import { placeLine, workplacesOf } from '../../workplaces/workplace.ts';

/** The time and place that the client knew before a change. */
export type Known = Pick<ChangedAppointment, 'startBefore' | 'endBefore' | 'placeBefore'>;

export interface Change extends Known {
  readonly entry: EntryRow;
  /** The client needn't be told of the move. Only emails that are still waiting are corrected. */
  readonly silent?: boolean;
}

/** Whether `askDeskToNotify` has anybody to ask about this appointment. */
export async function isToldByDesk(db: Database, entry: EntryRow): Promise<boolean> {
  const { deskStudioId, personId } = entry;
  if (!deskStudioId || hasEmail(entry)) return false;
  return (await membersWith(db, deskStudioId, 'calendar', personId)).length > 0;
}

/**
 * Asks studios to notify clients without an email address, if their desk booked the appointments. The artist may not
 * know how to reach these clients.
 */
export async function askDeskToNotify(
  tx: Database,
  changes: readonly Change[],
  isCancelled = false,
): Promise<void> {
  const unreached = changes.filter(
    ({ entry, silent }) => entry.deskStudioId && !hasEmail(entry) && !isOver(entry) && !silent,
  );
  unreached.sort((one, other) => one.entry.startsAt.localeCompare(other.entry.startsAt));
  const byDesk = Map.groupBy(unreached, ({ entry }) => `${entry.deskStudioId} ${entry.personId}`);
  for (const some of byDesk.values()) await tellDesk(tx, some, isCancelled);
}

/** Sends one email about all of these appointments, which have the same artist. */
async function tellDesk(tx: Database, changes: readonly Change[], isCancelled: boolean): Promise<void> {
  const entries = changes.map(({ entry }) => entry);
  const [{ deskStudioId, personId, startsAt, studioId }] = entries;
  const [desk] = await tx
    .select({
      studioId: studios.id,
      studio: studios.name,
      timezone: studios.timezone,
      artist: sql<string>`coalesce(${artists.displayName}, ${users.name})`,
    })
    .from(studios)
    .innerJoin(users, eq(users.id, personId))
    .leftJoin(artists, eq(artists.userId, users.id))
    .where(and(eq(studios.id, deskStudioId ?? ''), isOpenStudio));
  if (!desk) return;
  const { timezone, ...names } = desk;
  const places = await workplacesOf(tx, entries);
  const clients = changes.map(({ entry, startBefore, endBefore, placeBefore }, index) => ({
    client: entry.clientName ?? '',
    phone: entry.clientPhone,
    startsAt: entry.startsAt,
    endsAt: entry.endsAt,
    startBefore,
    endBefore,
    place: placeBefore === undefined ? null : placeLine(places[index]),
    placeBefore,
    placeLost: entry.placeLost,
  }));
  const isInAgenda = !isCancelled && studioId === deskStudioId;
  const data = { ...names, day: isInAgenda ? toDateKey(timezone, startsAt) : null, isCancelled, clients };
  const notice = { template: 'clients-to-tell', data } as const;
  await tellMembers(tx, desk.studioId, 'calendar', notice, personId);
}
