import { and, eq, getTableColumns, gt, gte, inArray, lte, ne, or, sql, type SQL } from 'drizzle-orm';
import type { GuestBody, GuestPatch, StudioGuest } from '../../../contract/studio-team.ts';
import type { Member } from '../../auth/access.ts';
import type { Person } from '../../auth/person.ts';
import { changedList } from '../../base/changes.ts';
import { DAY, fromNow, isPast, minutesBetween } from '../../base/clock.ts';
import { emailAddress } from '../../base/email-address.ts';
import { Refusal } from '../../base/errors.ts';
import { changeJourneys } from '../../calendar/open-slots.ts';
import { seatWaiting } from '../../calendar/seating.ts';
import { stylesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { isExactly } from '../../database/is-exactly.ts';
import { users } from '../../database/schema/accounts.ts';
import { artists } from '../../database/schema/artists.ts';
import { stations, studioAsks, studioGuests, studioMembers, studios } from '../../database/schema/studios.ts';
import { pictureUrl } from '../../media/pictures.ts';
import { dropWaiting, enqueueMail } from '../../outbox/enqueue.ts';
import { isActiveMember, isInTeam, memberStyles } from '../../workplaces/members.ts';
import { askMember, forgetAsked, isAsked } from './asking.ts';
import { invite } from './invitations.ts';
import { lockStudio } from './lock.ts';
import { stationOf } from './stations.ts';

/** So many days before a guest comes the desk hears of it. */
export const GUEST_NOTICE_DAYS = 3;

/** They come within those days, and somebody expects them. */
export const isAboutToCome = () =>
  and(
    studioGuests.expected,
    gt(studioGuests.startsAt, sql`now()`),
    lte(studioGuests.startsAt, fromNow(GUEST_NOTICE_DAYS * DAY)),
  );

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
      // Begins with a column that is never null: without it the days would count as missing.
      ask: { id: studioAsks.id, startsAt: studioAsks.startsAt, endsAt: studioAsks.endsAt },
    })
    .from(studioGuests)
    .leftJoin(stations, eq(stations.id, studioGuests.stationId))
    .leftJoin(studioMembers, eq(studioMembers.id, studioGuests.memberId))
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .leftJoin(studioAsks, and(eq(studioAsks.guestId, studioGuests.id), isAsked))
    .where(which)
    .orderBy(studioGuests.startsAt, studioGuests.name);
  return rows.map(({ photo, styleSlugs, ask, ...guest }) => ({
    ...guest,
    asked: ask?.startsAt && ask.endsAt ? { startsAt: ask.startsAt, endsAt: ask.endsAt } : null,
    styles: stylesOf(styleSlugs),
    state: isPast(guest.startsAt) ? 'IN_PROGRESS' : 'UPCOMING',
    photoUrl: pictureUrl(photo),
  }));
}

type Inviter = Pick<Person, 'name' | 'locale'>;

/** Plans a stay. With an address the guest also comes into the team, by invitation, or is asked whether to come then. */
export function addGuest(
  db: Database,
  member: Member,
  inviter: Inviter,
  { email: typed, ...stay }: GuestBody,
): Promise<string> {
  const { studioId } = member;
  if (endsTooEarly(stay)) throw new Refusal('INVALID');
  const email = typed ? emailAddress(typed) : null;
  return changeJourneys(db, isInTeam(studioId), async (tx) => {
    await lockStudio(tx, studioId);
    const columns = await stayColumns(tx, studioId, stay);
    const same = isExactly(studioGuests, { ...columns, studioId, email });
    const [known] = await tx.select().from(studioGuests).where(same);
    const guest = email ? await memberWith(tx, studioId, email) : undefined;
    // What they were sent may have run out since, and then they need another.
    if (known && (!email || (guest && (await isExpecting(tx, guest, known))))) return known.id;
    const [{ id }] = known
      ? [known]
      : await tx
          .insert(studioGuests)
          .values({ ...columns, studioId, email, memberId: guest?.id === member.id ? member.id : null })
          .returning({ id: studioGuests.id });
    if (guest?.status === 'ACTIVE') {
      if (guest.id !== member.id) await askMember(tx, guest.id, inviter, { ...daysOf(stay), guestId: id });
    } else if (email) {
      await invite(tx, member, inviter, { name: stay.name, email, role: guest?.role ?? 'GUEST' });
    }
    return id;
  });
}

/** Whether somebody comes for these days, or can still say so. */
async function isExpecting(
  tx: Database,
  { status, isFresh }: { status: string; isFresh: boolean },
  { id, memberId }: Stay,
): Promise<boolean> {
  if (status === 'INVITED') return isFresh;
  return memberId !== null || (await tx.$count(studioAsks, and(eq(studioAsks.guestId, id), isAsked))) > 0;
}

/** Whom they invited stays as it was. Days that the guest hasn't accepted count once they have. */
export async function changeGuest(
  db: Database,
  member: Member,
  inviter: Inviter,
  id: string,
  { email: _, works, from, ...patch }: GuestPatch,
): Promise<void> {
  const { studioId } = member;
  const which = guestOf(studioId, id);
  await changeJourneys(db, isInTeam(studioId), async (tx) => {
    await lockStudio(tx, studioId);
    const [before] = await tx.select().from(studioGuests).where(which).for('update');
    if (!before) throw new Refusal('NOT_FOUND');
    const stay = {
      ...before,
      ...patch,
      works: changedList(before.works, works ?? before.works, from?.works),
    };
    if (endsTooEarly(stay)) throw new Refusal('STATE_CHANGED');
    const guest = await guestIn(tx, before);
    const isNew = hasOtherDays(before, stay);
    const isMore = isNew && !(before.memberId && isWithin(stay, before));
    const isToAccept = guest?.status === 'ACTIVE' && guest.id !== member.id && isMore;
    const columns = await stayColumns(tx, studioId, stay);
    await tx
      .update(studioGuests)
      .set({ ...columns, ...(isToAccept && before.memberId && daysOf(before)) })
      .where(which);
    await dropWaiting(tx, arrivalCause(id));
    // The accepted days again take back what was asked since.
    const isBack = !isNew && before.memberId !== null && Boolean(patch.startsAt ?? patch.endsAt);
    if (isBack) await forgetAsked(tx, eq(studioAsks.guestId, id));
    if (!guest || !isNew) return;
    if (isToAccept) await askMember(tx, guest.id, inviter, { ...daysOf(stay), guestId: id });
    else if (guest.status === 'INVITED' && isMore) await invite(tx, member, inviter, guest);
    else {
      await forgetAsked(tx, eq(studioAsks.guestId, id));
      if (guest.id !== member.id) await tellOfStay(tx, before, stay);
    }
  });
  await seatWaiting(db, studioId);
}

/** Calls a stay off. The guest stays in the team, and appointments made for those days are marked by the agenda. */
export async function removeGuest(db: Database, member: Member, id: string): Promise<void> {
  await changeJourneys(db, isInTeam(member.studioId), async (tx) => {
    const which = guestOf(member.studioId, id);
    const [stay] = await tx.select().from(studioGuests).where(which).for('update');
    if (!stay) throw new Refusal('NOT_FOUND');
    await forgetAsked(tx, eq(studioAsks.guestId, id));
    if (stay.memberId !== member.id) await tellOfStay(tx, stay, null);
    await tx.delete(studioGuests).where(which);
    await dropWaiting(tx, arrivalCause(id));
  });
  await seatWaiting(db, member.studioId);
}

type Days = Pick<GuestBody, 'startsAt' | 'endsAt'>;
type Stay = typeof studioGuests.$inferSelect;

const daysOf = ({ startsAt, endsAt }: Days): Days => ({ startsAt, endsAt });
const isWithin = (days: Days, other: Days) =>
  minutesBetween(other.startsAt, days.startsAt) >= 0 && minutesBetween(days.endsAt, other.endsAt) >= 0;
const hasOtherDays = (days: Days, other: Days) => !(isWithin(days, other) && isWithin(other, days));

/** Who comes, or is asked to. */
async function guestIn(tx: Database, { id, memberId }: Stay) {
  const asked = tx.select({ id: studioAsks.memberId }).from(studioAsks).where(eq(studioAsks.guestId, id));
  const { name, email, role, status } = studioMembers;
  const [guest] = await tx
    .select({ id: studioMembers.id, name, email, role, status })
    .from(studioMembers)
    .where(memberId ? eq(studioMembers.id, memberId) : inArray(studioMembers.id, asked));
  return guest;
}

/** Tells guests who have accepted these days that they are fewer now, or none. */
export async function tellOfStay(tx: Database, before: Stay, now: Days | null): Promise<void> {
  if (!before.memberId || isPast(before.endsAt)) return;
  const [guest] = await tx
    .select({ userId: studioMembers.userId, studio: studios.name, zone: studios.timezone })
    .from(studioMembers)
    .innerJoin(studios, eq(studios.id, studioMembers.studioId))
    .where(and(eq(studioMembers.id, before.memberId), isActiveMember));
  if (!guest?.userId) return;
  const { userId, studio, zone } = guest;
  const stays = { before: { ...daysOf(before), zone }, now: now && { ...daysOf(now), zone } };
  await enqueueMail(tx, { template: 'stay-changed', to: { userId }, data: { studio, ...stays } });
}

const endsTooEarly = ({ startsAt, endsAt }: Pick<GuestBody, 'startsAt' | 'endsAt'>) =>
  minutesBetween(startsAt, endsAt) < 0;

async function stayColumns(db: Database, studioId: string, stay: Omit<GuestBody, 'email'>) {
  const { stationId, city } = stay;
  // The chair may just have been taken away.
  if (stationId && !(await db.$count(stations, stationOf(studioId, stationId)))) {
    throw new Refusal('STATE_CHANGED');
  }
  return { ...stay, city: city || null };
}

/** Who has this address and is in the team, or was asked into it. A guest whose invitation has run out needs another. */
async function memberWith(tx: Database, studioId: string, email: string) {
  const { id, role, status, inviteExpiresAt } = studioMembers;
  const isFresh = sql<boolean>`coalesce(${inviteExpiresAt} > now(), false)`;
  const [member] = await tx
    .select({ id, role, status, isFresh })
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
  return member;
}
