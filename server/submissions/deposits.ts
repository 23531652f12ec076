/**
 * The deposit for a request. One deposit covers all of its dates. Always get it from this module: when asking
 * for payment, showing the deposit, booking or cancelling an appointment, or closing the request.
 */
import { and, asc, eq, gt, lt, sql, type SQL } from 'drizzle-orm';
import type { HeldDeposit, LeftDeposit } from '../../contract/projects.ts';
import type { DepositNote, Instant } from '../../contract/shared.ts';
import { isPast, minutesBetween } from '../base/clock.ts';
import { mustMove, statusNow, type EntryRow } from '../calendar/entries.ts';
import type { Database } from '../database/connect.ts';
import { isAnyOf } from '../database/is-any-of.ts';
import { artists } from '../database/schema/artists.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { submissions } from '../database/schema/projects.ts';
import type { LockedSubmission } from './locked-submission.ts';

export interface RequestDeposit {
  /** Confirmed by the artist. Counts for every date. */
  readonly paidCents: number;
  /** Still to be paid, for an upcoming date. */
  readonly dueCents: number;
  /** Was due for a date that was cancelled before the artist confirmed the payment. The client may have paid. */
  readonly unconfirmedCents: number;
  /**
   * The client lost the date because this deposit was late, and has no other date. If the artist books one as
   * confirmed, the deposit counts as paid.
   */
  readonly lateCents: number;
  /** No longer counts, according to the artist: it never arrived, was returned, or the client has forfeited it. */
  readonly droppedCents: number;
  /** An earlier deposit no longer counts, so a client who paid it has to pay again. */
  readonly isAnew: boolean;
  /**
   * Money that the artist may have received from the client, but has neither earned nor returned. The conversation
   * stays open until this is 0.
   */
  readonly openCents: number;
  /** The deposit that the artist has or may have. The client sees it if no appointment shows it. */
  readonly held?: HeldDeposit;
}

/** The columns of an appointment that determine its deposit. */
const DATED_DEPOSIT = {
  status: calendarEntries.status,
  startsAt: calendarEntries.startsAt,
  endsAt: calendarEntries.endsAt,
  cancelledAt: calendarEntries.cancelledAt,
  cancelReason: calendarEntries.cancelReason,
  cancellationHours: calendarEntries.cancellationHours,
  depositState: calendarEntries.depositState,
  depositCents: calendarEntries.depositCents,
  placeLost: calendarEntries.placeLost,
};
type DatedDeposit = Pick<EntryRow, keyof typeof DATED_DEPOSIT>;

/**
 * Whether the artist may still receive the appointment's deposit. Once the appointment has begun, or was confirmed
 * without a deposit, any payment is settled in person.
 */
export const isDepositAwaited = ({ status, startsAt, depositState }: DatedDeposit): boolean =>
  depositState === 'DUE' && status === 'PENDING' && !isPast(startsAt);

/** Whether the client has to pay the appointment's deposit. Not while the appointment has to be moved. */
export const isDepositDue = (entry: DatedDeposit): boolean => isDepositAwaited(entry) && !entry.placeLost;

/** `isDepositAwaited` in SQL. */
export const IS_DEPOSIT_AWAITED = and(
  eq(calendarEntries.depositState, 'DUE'),
  eq(calendarEntries.status, 'PENDING'),
  gt(calendarEntries.startsAt, sql`now()`),
);

/** Returns when the appointment's deposit is due. It is settled at the appointment at the latest. */
export const deadlineOf = ({ startsAt, depositDueAt }: EntryRow): Instant | null =>
  depositDueAt && depositDueAt > startsAt ? startsAt : depositDueAt;

/** Returns when the client loses the date unless the deposit arrives. Undefined if the date can't be lost. */
export function dateLostAt(entry: EntryRow): Instant | undefined {
  const { startsAt, depositDueAt, depositRelease } = entry;
  const canBeLost = isDepositAwaited(entry) && depositRelease && depositDueAt && depositDueAt < startsAt;
  return canBeLost ? depositDueAt : undefined;
}

/** Matches appointments that are lost at `depositDueAt` unless the deposit arrives, as `dateLostAt` does. */
export const CAN_LOSE_DATE = and(
  IS_DEPOSIT_AWAITED,
  calendarEntries.depositRelease,
  lt(calendarEntries.depositDueAt, calendarEntries.startsAt),
);

/**
 * Stops the automatic release of these dates, so that only the artist can release them. Call it when the client writes,
 * as they may have paid.
 */
export async function leaveToArtist(tx: Database, where: SQL | undefined): Promise<void> {
  await tx.update(calendarEntries).set({ depositRelease: false }).where(and(CAN_LOSE_DATE, where));
}

/**
 * Whether the artist cancelled the date after the free cancellation period. Clients can't cancel themselves, so this
 * may have been their wish.
 */
const isCancelledLate = ({
  startsAt,
  cancelledAt,
  cancelReason,
  cancellationHours,
  placeLost,
}: DatedDeposit): boolean =>
  cancelReason === 'ARTIST' &&
  !placeLost &&
  cancelledAt !== null &&
  minutesBetween(cancelledAt, startsAt) < (cancellationHours ?? 0) * 60;

/** Returns the appointment that was cancelled last. */
export const lastCancelled = <Entry extends DatedDeposit>(entries: readonly Entry[]): Entry | undefined =>
  entries
    .filter(({ status }) => status === 'CANCELLED')
    .sort((one, other) => ((one.cancelledAt ?? '') < (other.cancelledAt ?? '') ? 1 : -1))[0];

/**
 * Derives the deposit from the appointments of one request, including cancelled ones, in the order of their creation.
 */
export function depositOf(entries: readonly DatedDeposit[]): RequestDeposit {
  const centsOf = (entry?: DatedDeposit) => entry?.depositCents ?? 0;
  /** Whether a session has taken place since this deposit was asked for. */
  const isUsed = (deposit: DatedDeposit) =>
    entries.slice(entries.indexOf(deposit)).some((entry) => statusNow(entry) === 'COMPLETED');
  // The first one counts, as later dates only copy it.
  const paid = entries.find(({ depositState }) => depositState === 'PAID_VERIFIED');
  const asked = paid ? [] : entries.filter(({ depositState }) => depositState === 'DUE');
  const due = asked.findLast(isDepositDue);
  const unconfirmed = asked.findLast((entry) => entry.status === 'CANCELLED' && !isUsed(entry));
  const dropped = entries.findLast((entry) => entry.depositState === 'NONE' && entry.depositCents > 0);
  const cancelled = lastCancelled(entries);
  // The client may have paid before the date had to be moved.
  const latest = paid ?? due ?? unconfirmed ?? asked.findLast(mustMove);
  const isLate =
    unconfirmed?.cancelReason === 'DEPOSIT_EXPIRED' && entries.every(({ status }) => status === 'CANCELLED');
  const given = paid ?? unconfirmed;
  const mayBeLost = paid && cancelled && isCancelledLate(cancelled);
  return {
    paidCents: centsOf(paid),
    dueCents: centsOf(due),
    unconfirmedCents: centsOf(unconfirmed),
    lateCents: isLate ? centsOf(unconfirmed) : 0,
    droppedCents: latest ? 0 : centsOf(dropped),
    isAnew: dropped !== undefined,
    openCents: latest && !isUsed(latest) ? latest.depositCents : 0,
    held:
      given && !isUsed(given)
        ? { amountCents: given.depositCents, isPaid: given === paid, ...(mayBeLost && { mayBeLost }) }
        : undefined,
  };
}

/** Loads the deposits of these requests. Returns a lookup by request id. */
export async function readDeposits(
  db: Database,
  submissionIds: readonly string[],
): Promise<(submissionId: string) => RequestDeposit> {
  const { submissionId, createdAt, startsAt } = calendarEntries;
  const entries = submissionIds.length
    ? await db
        .select({ submissionId, ...DATED_DEPOSIT })
        .from(calendarEntries)
        .where(isAnyOf(submissionId, submissionIds))
        .orderBy(asc(createdAt), asc(startsAt))
    : [];
  const ofRequests = Map.groupBy(entries, (entry) => entry.submissionId);
  return (id) => depositOf(ofRequests.get(id) ?? []);
}

export async function readDeposit(db: Database, submissionId: string): Promise<RequestDeposit> {
  return (await readDeposits(db, [submissionId]))(submissionId);
}

/** The artist's record of the deposit, while the artist can correct it. */
export function depositNote({ held, droppedCents }: RequestDeposit): DepositNote | undefined {
  if (held) return { amountCents: held.amountCents, received: held.isPaid || null };
  return droppedCents ? { amountCents: droppedCents, received: false } : undefined;
}

/** The held deposit with the artist's name. For emails to a client whose request with this artist has ended. */
export async function heldDepositData(tx: Database, { submission, artist }: LockedSubmission) {
  const { held } = await readDeposit(tx, submission.id);
  return held ? { held: { ...held, artist: artist.displayName, slug: artist.slug } } : {};
}

/** Returns the deposits that the artists of these requests have, or may have. */
export async function leftDeposits(db: Database, where: SQL | undefined): Promise<LeftDeposit[]> {
  const requests = await db
    .select({ id: submissions.id, artist: { slug: artists.slug, displayName: artists.displayName } })
    .from(submissions)
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .where(where)
    .orderBy(submissions.receivedAt);
  const depositOf = await readDeposits(
    db,
    requests.map(({ id }) => id),
  );
  return requests.flatMap(({ id, artist }) => {
    const { held } = depositOf(id);
    return held ? { artist, ...held } : [];
  });
}
