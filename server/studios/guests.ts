import { and, eq, getTableColumns, gte, ne, or, sql, type SQL } from 'drizzle-orm';
import type { GuestBody, GuestPatch, StudioGuest } from '../../contract/studio-team.ts';
import type { Member } from '../auth/access.ts';
import type { Person } from '../auth/person.ts';
import { stylesOf } from '../catalog/values.ts';
import { isPast, minutesBetween } from '../clock.ts';
import { changedList } from '../changes.ts';
import type { Database } from '../database/connect.ts';
import { isExactly } from '../database/is-exactly.ts';
import { users } from '../database/schema/accounts.ts';
import { artists } from '../database/schema/artists.ts';
import { stations, studioGuests, studioMembers } from '../database/schema/studios.ts';
import { emailAddress } from '../email-address.ts';
import { Refusal } from '../errors.ts';
import { pictureUrl } from '../media/pictures.ts';
import { dropWaiting } from '../outbox/enqueue.ts';
import { invite } from './invitations.ts';
import { lockStudio } from './lock.ts';
import { isActiveMember, memberStyles } from './members.ts';
import { stationOf } from './stations.ts';

/** So many days before a guest comes the desk hears of it. */
export const GUEST_NOTICE_DAYS = 3;

export const arrivalCause = (guestId: string) => `guest ${guestId}`;

/** A stay that isn't over. */
export const isStillToCome = gte(studioGuests.endsAt, sql`now()`);

/** One stay, if it is in the studio. */
export const guestOf = (studioId: string, id: string) =>
  and(eq(studioGuests.studioId, studioId), eq(studioGuests.id, id));

/** The visiting artists of a studio, the first to come first. */
export async function readGuests(db: Database, which: SQL | undefined): Promise<StudioGuest[]> {
  const rows = await db
    .select({
      ...getTableColumns(studioGuests),
      stationName: stations.name,
      photo: artists.logoUrl,
      styleSlugs: memberStyles,
    })
    .from(studioGuests)
    .leftJoin(stations, eq(stations.id, studioGuests.stationId))
    .leftJoin(studioMembers, eq(studioMembers.id, studioGuests.memberId))
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(which)
    .orderBy(studioGuests.startsAt, studioGuests.name);
  return rows.map(({ photo, styleSlugs, ...guest }) => ({
    ...guest,
    styles: stylesOf(styleSlugs),
    state: isPast(guest.startsAt) ? 'IN_PROGRESS' : 'UPCOMING',
    photoUrl: pictureUrl(photo),
  }));
}

/** Plans a stay. With an address the guest also comes into the team, by invitation unless already there. */
export function addGuest(
  db: Database,
  member: Member,
  inviter: Pick<Person, 'name' | 'locale'>,
  { email: typed, ...stay }: GuestBody,
): Promise<string> {
  const { studioId } = member;
  if (endsTooEarly(stay)) throw new Refusal('INVALID');
  const email = typed ? emailAddress(typed) : null;
  return db.transaction(async (tx) => {
    await lockStudio(tx, studioId);
    const columns = await stayColumns(tx, studioId, stay);
    const { id } = studioGuests;
    const same = isExactly(studioGuests, { ...columns, studioId, email });
    const [known] = await tx.select({ id }).from(studioGuests).where(same);
    if (known) return known.id;
    const memberId =
      email &&
      ((await memberWith(tx, studioId, email)) ??
        (await invite(tx, member, inviter, { name: stay.name, email, role: 'GUEST' }, stay)));
    const [added] = await tx
      .insert(studioGuests)
      .values({ ...columns, studioId, email, memberId })
      .returning({ id });
    return added.id;
  });
}

/** Whom they invited stays as it was. */
export async function changeGuest(
  db: Database,
  studioId: string,
  id: string,
  { email: _, works, from, ...patch }: GuestPatch,
): Promise<void> {
  const guest = guestOf(studioId, id);
  await db.transaction(async (tx) => {
    const [before] = await tx.select().from(studioGuests).where(guest).for('update');
    if (!before) throw new Refusal('NOT_FOUND');
    const stay = {
      ...before,
      ...patch,
      works: changedList(before.works, works ?? before.works, from?.works),
    };
    if (endsTooEarly(stay)) throw new Refusal('STATE_CHANGED');
    await tx
      .update(studioGuests)
      .set(await stayColumns(tx, studioId, stay))
      .where(guest);
    await dropWaiting(tx, arrivalCause(id));
  });
}

/** Calls a stay off. The guest stays in the team, and appointments made for those days are marked by the agenda. */
export async function removeGuest(db: Database, studioId: string, id: string): Promise<void> {
  const removed = await db
    .delete(studioGuests)
    .where(guestOf(studioId, id))
    .returning({ id: studioGuests.id });
  if (!removed.length) throw new Refusal('NOT_FOUND');
  await dropWaiting(db, arrivalCause(id));
}

const endsTooEarly = ({ startsAt, endsAt }: Pick<GuestBody, 'startsAt' | 'endsAt'>) =>
  minutesBetween(startsAt, endsAt) < 0;

async function stayColumns(db: Database, studioId: string, stay: Omit<GuestBody, 'email'>) {
  const { stationId, city } = stay;
  // The chair may just have been taken away.
  if (stationId && !(await db.$count(stations, stationOf(studioId, stationId)))) {
    throw new Refusal('STATE_CHANGED');
  }
  return { ...stay, city: city || null, expected: true };
}

/** Who has this address and is in the team, or was asked into it. A guest whose invitation has run out needs another. */
async function memberWith(tx: Database, studioId: string, email: string): Promise<string | null> {
  const [member] = await tx
    .select({ id: studioMembers.id })
    .from(studioMembers)
    .leftJoin(users, eq(users.id, studioMembers.userId))
    .where(
      and(
        eq(studioMembers.studioId, studioId),
        or(eq(studioMembers.email, email), eq(users.email, email)),
        or(isActiveMember, ne(studioMembers.role, 'GUEST'), gte(studioMembers.inviteExpiresAt, sql`now()`)),
      ),
    )
    .orderBy(studioMembers.status);
  return member?.id ?? null;
}
