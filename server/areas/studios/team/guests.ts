import { and, eq, getTableColumns, gt, gte, inArray, lte, ne, or, sql, type SQL } from 'drizzle-orm';
import type { GuestBody, GuestPatch, StudioGuest } from '../../../../contract/studio-team.ts';
import type { Member } from '../../../auth/access.ts';
import type { Person } from '../../../auth/person.ts';
import { changedList } from '../../../base/changes.ts';
import { DAY, isPast, isoNow, minutesBetween } from '../../../base/clock.ts';
import { emailAddress } from '../../../base/email-address.ts';
import { HttpError } from '../../../base/errors.ts';
import { seatWaiting } from '../../../calendar/seating.ts';
import { stylesOf } from '../../../catalog/values.ts';
import type { Database } from '../../../database/connect.ts';
import { isExactly } from '../../../database/is-exactly.ts';
import { users } from '../../../database/schema/accounts.ts';
import { artists } from '../../../database/schema/artists.ts';
import {
  stations,
  studioApprovals,
  studioGuests,
  studioMembers,
  studios,
} from '../../../database/schema/studios.ts';
import { publicImageUrl } from '../../../media/images.ts';
import { cancelQueued, enqueueMail } from '../../../outbox/enqueue.ts';
import { changeWorkplaces } from '../../../submissions/appointments/workplace-changes.ts';
import { isActiveMember, memberStyles } from '../../../workplaces/members.ts';
import { whereStation } from '../stations/stations.ts';
import { invitationCause, invite, inviteeOf } from './invitations.ts';
import { isApprovalPending, requestApproval, withdrawApprovals, type Days } from './member-approvals.ts';

/** How many days ahead the desk is notified of an arriving guest. */
export const GUEST_NOTICE_DAYS = 3;

/** Matches expected guests who arrive within `GUEST_NOTICE_DAYS`. */
export const isAboutToCome = () =>
  and(
    studioGuests.expected,
    gt(studioGuests.startsAt, sql`now()`),
    lte(studioGuests.startsAt, isoNow(GUEST_NOTICE_DAYS * DAY)),
  );

export const arrivalCause = (guestId: string) => `guest ${guestId}`;

/** Matches stays that aren't over. */
export const isStayNotOver = gte(studioGuests.endsAt, sql`now()`);

/** Whether the guest has accepted the stay. Also true without an email address, because nobody was asked. */
export const HAS_ACCEPTED = sql<boolean>`(${studioGuests.email} IS NULL OR EXISTS (
  SELECT FROM ${studioMembers} WHERE ${studioMembers.id} = ${studioGuests.memberId} AND ${isActiveMember}))`;

/** Matches current and upcoming stays that the guest has accepted, or still can. */
export const isAnnounced = and(
  studioGuests.expected,
  isStayNotOver,
  or(
    HAS_ACCEPTED,
    sql`EXISTS (SELECT FROM ${studioMembers} WHERE ${studioMembers.id} = ${studioGuests.memberId}
      AND ${studioMembers.status} = 'INVITED' AND ${studioMembers.inviteExpiresAt} > now())`,
    sql`EXISTS (SELECT FROM ${studioApprovals} WHERE ${studioApprovals.guestId} = ${studioGuests.id}
      AND ${isApprovalPending})`,
  ),
);

/** Matches a stay by its id, only within this studio. */
export const whereGuest = (studioId: string, id: string) =>
  and(eq(studioGuests.studioId, studioId), eq(studioGuests.id, id));

/** Returns guest stays, sorted by start. */
export async function readGuests(db: Database, where: SQL | undefined): Promise<StudioGuest[]> {
  const rows = await db
    .select({
      ...getTableColumns(studioGuests),
      stationName: stations.name,
      photo: artists.logoUrl,
      styleSlugs: memberStyles,
      accepted: HAS_ACCEPTED,
      isInvited: sql<boolean>`coalesce(
        ${studioMembers.status} = 'INVITED' AND ${studioMembers.inviteExpiresAt} > now(), false)`,
      // Keep `id` first: Drizzle returns null for the whole object if the first column is null.
      ask: { id: studioApprovals.id, startsAt: studioApprovals.startsAt, endsAt: studioApprovals.endsAt },
    })
    .from(studioGuests)
    .leftJoin(stations, eq(stations.id, studioGuests.stationId))
    .leftJoin(studioMembers, eq(studioMembers.id, studioGuests.memberId))
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .leftJoin(studioApprovals, and(eq(studioApprovals.guestId, studioGuests.id), isApprovalPending))
    .where(where)
    .orderBy(studioGuests.startsAt, studioGuests.name);
  return rows.map(({ photo, styleSlugs, ask, isInvited, ...guest }) => ({
    ...guest,
    asked:
      ask?.startsAt && ask.endsAt
        ? { startsAt: ask.startsAt, endsAt: ask.endsAt }
        : isInvited
          ? daysOf(guest)
          : null,
    styles: stylesOf(styleSlugs),
    state: isPast(guest.startsAt) ? 'IN_PROGRESS' : 'UPCOMING',
    photoUrl: publicImageUrl(photo),
  }));
}

/**
 * Plans a guest stay. If there is an email address, invites the guest to the team. A current member is asked
 * to accept the dates instead.
 */
export function addGuest(
  db: Database,
  member: Member,
  inviter: Person,
  { email: typed, ...stay }: GuestBody,
): Promise<string> {
  const { studioId } = member;
  if (endsTooEarly(stay)) throw new HttpError('INVALID');
  const email = typed ? emailAddress(typed) : null;
  return changeWorkplaces(db, { studioId }, async (tx) => {
    const columns = await stayColumns(tx, studioId, stay);
    const same = isExactly(studioGuests, { ...columns, studioId, email });
    const [known] = await tx.select().from(studioGuests).where(same);
    const guest = email ? await memberWith(tx, studioId, email) : undefined;
    // The same stay was sent again. Send a new invitation only if the earlier one has expired.
    if (known && (!email || (guest && (await isExpecting(tx, guest, known))))) return known.id;
    const [{ id }] = known
      ? [known]
      : await tx
          .insert(studioGuests)
          .values({ ...columns, studioId, email, memberId: guest?.id === member.id ? member.id : null })
          .returning({ id: studioGuests.id });
    if (guest?.status === 'ACTIVE') {
      if (guest.id !== member.id)
        await requestApproval(tx, guest.id, inviter, { ...daysOf(stay), guestId: id });
    } else if (email) {
      await invite(tx, member, inviter, { name: stay.name, email, role: guest?.role ?? 'GUEST' });
    }
    return id;
  });
}

/** Whether the guest has accepted this stay, or still can. */
async function isExpecting(
  tx: Database,
  { status, isFresh }: { status: string; isFresh: boolean },
  { id, memberId }: Stay,
): Promise<boolean> {
  if (status === 'INVITED') return isFresh;
  return (
    memberId !== null ||
    (await tx.$count(studioApprovals, and(eq(studioApprovals.guestId, id), isApprovalPending))) > 0
  );
}

/**
 * Changes a stay, but not the invited email address. Dates that the guest hasn't accepted yet take effect
 * once they accept them.
 */
export async function changeGuest(
  db: Database,
  member: Member,
  inviter: Person,
  id: string,
  { email: _, works, from, ...patch }: GuestPatch,
): Promise<void> {
  const { studioId } = member;
  const where = whereGuest(studioId, id);
  await changeWorkplaces(db, { studioId }, async (tx) => {
    const [before] = await tx.select().from(studioGuests).where(where).for('update');
    if (!before) throw new HttpError('NOT_FOUND');
    const stay = {
      ...before,
      ...patch,
      works: changedList(before.works, works ?? before.works, from?.works),
    };
    if (endsTooEarly(stay)) throw new HttpError('STATE_CHANGED');
    const guest = await guestIn(tx, before);
    const isNew = hasOtherDays(before, stay);
    const isMore = isNew && !(before.memberId && isWithin(stay, before));
    const isToAccept = guest?.status === 'ACTIVE' && guest.id !== member.id && isMore;
    const columns = await stayColumns(tx, studioId, stay);
    await tx
      .update(studioGuests)
      .set({ ...columns, ...(isToAccept && before.memberId && daysOf(before)) })
      .where(where);
    await cancelQueued(tx, arrivalCause(id));
    // Going back to the accepted dates withdraws any others that the guest was asked to accept.
    const isBack = !isNew && before.memberId !== null && Boolean(patch.startsAt ?? patch.endsAt);
    if (isBack) await withdrawApprovals(tx, eq(studioApprovals.guestId, id));
    if (!guest || !isNew) return;
    if (isToAccept) {
      const replaces = before.memberId ? 'DATES' : 'INVITATION';
      await requestApproval(tx, guest.id, inviter, { ...daysOf(stay), guestId: id }, replaces);
    } else if (guest.status === 'INVITED' && !isPast(stay.endsAt)) await invite(tx, member, inviter, guest);
    else {
      await withdrawApprovals(tx, eq(studioApprovals.guestId, id));
      if (guest.id !== member.id) await tellOfStay(tx, before, stay);
    }
  });
  await seatWaiting(db, studioId);
}

/**
 * Cancels a stay. The guest remains in the team, and the agenda marks appointments made for those days. An
 * invitation that was only for this stay is withdrawn.
 */
export async function removeGuest(db: Database, member: Member, id: string): Promise<void> {
  const { studioId } = member;
  await changeWorkplaces(db, { studioId }, async (tx) => {
    const where = whereGuest(studioId, id);
    const [stay] = await tx.select().from(studioGuests).where(where).for('update');
    if (!stay) throw new HttpError('NOT_FOUND');
    const guest = await guestIn(tx, stay);
    const isInvitedForThis =
      guest?.status === 'INVITED' && guest.role === 'GUEST' && !(await hasOtherStays(tx, guest.id, id));
    // Drop an unsent invitation first, so that `tellOfStay` doesn't email a guest who never got it.
    if (isInvitedForThis) await cancelQueued(tx, invitationCause(guest.id));
    if (guest?.id !== member.id) await tellOfStay(tx, stay, null);
    await withdrawApprovals(tx, eq(studioApprovals.guestId, id));
    await tx.delete(studioGuests).where(where);
    await cancelQueued(tx, arrivalCause(id));
    if (isInvitedForThis) await tx.delete(studioMembers).where(eq(studioMembers.id, guest.id));
  });
  await seatWaiting(db, studioId);
}

async function hasOtherStays(tx: Database, memberId: string, id: string): Promise<boolean> {
  const others = and(eq(studioGuests.memberId, memberId), ne(studioGuests.id, id), isStayNotOver);
  return (await tx.$count(studioGuests, others)) > 0;
}

/**
 * Ends the stays of a member who is leaving the team. The studio keeps the dates, but no longer expects the guest.
 * Returns the stays that weren't over.
 */
export async function endStays(tx: Database, memberId: string): Promise<Stay[]> {
  const ended = await tx
    .update(studioGuests)
    .set({ expected: false, stationId: null })
    .where(eq(studioGuests.memberId, memberId))
    .returning();
  return ended
    .filter(({ endsAt }) => !isPast(endsAt))
    .sort((one, other) => one.startsAt.localeCompare(other.startsAt));
}

type Stay = typeof studioGuests.$inferSelect;

const daysOf = ({ startsAt, endsAt }: Days): Days => ({ startsAt, endsAt });
const isWithin = (days: Days, other: Days) =>
  minutesBetween(other.startsAt, days.startsAt) >= 0 && minutesBetween(days.endsAt, other.endsAt) >= 0;
const hasOtherDays = (days: Days, other: Days) => !(isWithin(days, other) && isWithin(other, days));

/** The member who has accepted this stay, or was asked to. */
async function guestIn(tx: Database, { id, memberId }: Stay) {
  const asked = tx
    .select({ id: studioApprovals.memberId })
    .from(studioApprovals)
    .where(eq(studioApprovals.guestId, id));
  const { userId, name, email, role, status } = studioMembers;
  const [guest] = await tx
    .select({
      ...{ id: studioMembers.id, userId, name, email, role, status },
      studio: { name: studios.name, zone: studios.timezone },
    })
    .from(studioMembers)
    .innerJoin(studios, eq(studios.id, studioMembers.studioId))
    .where(memberId ? eq(studioMembers.id, memberId) : inArray(studioMembers.id, asked));
  return guest;
}

/** Notifies a guest who has accepted the stay, or was asked to, that it has been shortened or cancelled. */
export async function tellOfStay(tx: Database, before: Stay, now: Days | null): Promise<void> {
  if (isPast(before.endsAt)) return;
  const guest = await guestIn(tx, before);
  if (!guest) return;
  const { id, userId, studio } = guest;
  const to = userId ? { userId } : await inviteeOf(tx, id);
  if (!to) return;
  const { name, zone } = studio;
  const stays = { before: { ...daysOf(before), zone }, now: now && { ...daysOf(now), zone } };
  const data = { studio: name, ...stays, isInvited: !userId || !before.memberId };
  await enqueueMail(tx, { template: 'stay-changed', to, data });
}

/** Notifies the guests who were invited to a studio that is closing. */
export async function tellInvited(tx: Database, studioId: string): Promise<void> {
  const invited = tx
    .select({ id: studioMembers.id })
    .from(studioMembers)
    .where(and(eq(studioMembers.studioId, studioId), eq(studioMembers.status, 'INVITED')));
  const stays = await tx.select().from(studioGuests).where(inArray(studioGuests.memberId, invited));
  for (const stay of stays) await tellOfStay(tx, stay, null);
}

const endsTooEarly = ({ startsAt, endsAt }: Days) => minutesBetween(startsAt, endsAt) < 0;

async function stayColumns(db: Database, studioId: string, stay: Omit<GuestBody, 'email'>) {
  const { stationId, city } = stay;
  // The station may just have been deleted.
  if (stationId && !(await db.$count(stations, whereStation(studioId, stationId)))) {
    throw new HttpError('STATE_CHANGED');
  }
  return { ...stay, city: city || null };
}

/**
 * Finds the member or invited person with this email address. Ignores guests whose invitation has expired,
 * because they need a new one.
 */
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
