/**
 * The deposit of a request. It is one for all dates that client and artist agree on: whoever asks for money, shows it,
 * books, cancels or closes reads here what has become of it.
 */
import { and, asc, eq, type SQL } from 'drizzle-orm';
import type { HeldDeposit, LeftDeposit } from '../../contract/projects.ts';
import type { DepositNote } from '../../contract/shared.ts';
import { isPast } from '../base/clock.ts';
import { statusNow, type EntryRow } from '../calendar/entries.ts';
import type { Database } from '../database/connect.ts';
import { isAnyOf } from '../database/is-any-of.ts';
import { artists } from '../database/schema/artists.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { submissions } from '../database/schema/projects.ts';
import type { Exchange } from './exchange.ts';

export interface RequestDeposit {
  /** The artist says that it has come. It counts for every date. */
  readonly paidCents: number;
  /** Still to be paid, for a date that is to come. */
  readonly dueCents: number;
  /** Was to be paid for a date that was cancelled before anybody said that it had come. The client may have paid. */
  readonly unconfirmedCents: number;
  /** That date was lost by it. */
  readonly isLate: boolean;
  /** Doesn't count, as the artist says: it never came, was given back, or the client has lost it. */
  readonly droppedCents: number;
  /** One was dropped, whatever has been asked for since: whoever paid that one pays anew. */
  readonly isAnew: boolean;
  /**
   * What the artist may have of the client's money, and has neither worked for nor given back. As long as there is some,
   * the two can write to each other.
   */
  readonly openCents: number;
}

type DatedDeposit = Pick<
  EntryRow,
  'status' | 'startsAt' | 'endsAt' | 'cancelReason' | 'depositState' | 'depositCents'
>;

/** The date waits for it. Once that has begun, or was confirmed without it, the two settle it in person. */
export const isDue = ({
  status,
  startsAt,
  depositState,
}: Pick<EntryRow, 'status' | 'startsAt' | 'depositState'>): boolean =>
  depositState === 'DUE' && status === 'PENDING' && !isPast(startsAt);

/** No payment page tells us that it has come. An earlier date may have cost one, too, without a word of the artist. */
export const mayBePaid = (
  paymentLink: string | null,
  { unconfirmedCents, isAnew }: RequestDeposit,
): boolean => (paymentLink !== null && !isAnew) || unconfirmedCents > 0;

/** Of the appointments of one request, cancelled ones too, in the order in which they were made. */
export function depositOf(entries: readonly DatedDeposit[]): RequestDeposit {
  const centsOf = (entry?: DatedDeposit) => entry?.depositCents ?? 0;
  /** A session has taken place since it was asked for. */
  const isUsed = (deposit: DatedDeposit) =>
    entries.slice(entries.indexOf(deposit)).some((entry) => statusNow(entry) === 'COMPLETED');
  // Later dates have it from the first.
  const paid = entries.find(({ depositState }) => depositState === 'PAID_VERIFIED');
  const asked = paid ? [] : entries.filter(({ depositState }) => depositState === 'DUE');
  const due = asked.findLast(isDue);
  const unconfirmed = asked.findLast((entry) => entry.status === 'CANCELLED' && !isUsed(entry));
  const dropped = entries.findLast((entry) => entry.depositState === 'NONE' && entry.depositCents > 0);
  const latest = paid ?? due ?? unconfirmed;
  return {
    paidCents: centsOf(paid),
    dueCents: centsOf(due),
    unconfirmedCents: centsOf(unconfirmed),
    isLate: unconfirmed?.cancelReason === 'DEPOSIT_EXPIRED',
    droppedCents: latest ? 0 : centsOf(dropped),
    isAnew: dropped !== undefined,
    openCents: latest && !isUsed(latest) ? latest.depositCents : 0,
  };
}

/** The deposits of these requests. */
export async function readDeposits(
  db: Database,
  submissionIds: readonly string[],
): Promise<(submissionId: string) => RequestDeposit> {
  const { submissionId, status, startsAt, endsAt, cancelReason, depositState, depositCents, createdAt } =
    calendarEntries;
  const entries = submissionIds.length
    ? await db
        .select({ submissionId, status, startsAt, endsAt, cancelReason, depositState, depositCents })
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

/**
 * What has become of the money for each of these appointments. One deposit may have kept several of them: it stands at the
 * first, so that the amounts add up.
 */
export function depositsByDate(
  entries: readonly Pick<EntryRow, 'submissionId' | 'status' | 'depositState' | 'depositCents'>[],
) {
  const counted = new Set<string>();
  return entries.map(({ submissionId, status, depositState, depositCents: amountCents }) => {
    if (depositState === 'NONE') return { state: amountCents ? 'DROPPED' : 'NONE', amountCents } as const;
    if (depositState === 'DUE') {
      return { state: status === 'CANCELLED' ? 'UNCONFIRMED' : 'DUE', amountCents } as const;
    }
    if (submissionId && counted.has(submissionId)) return { state: 'PAID_BEFORE', amountCents: 0 } as const;
    if (submissionId) counted.add(submissionId);
    return { state: 'PAID', amountCents } as const;
  });
}

/** What the artist has said of it, and can put right. */
export function depositNote({
  paidCents,
  unconfirmedCents,
  droppedCents,
}: RequestDeposit): DepositNote | undefined {
  const amountCents = paidCents || unconfirmedCents || droppedCents;
  if (!amountCents) return undefined;
  return { amountCents, received: paidCents ? true : unconfirmedCents ? null : false };
}

/** What its client should know of the money when no date stands for it. */
export function heldDeposit({
  openCents,
  paidCents,
  unconfirmedCents,
}: RequestDeposit): HeldDeposit | undefined {
  const amountCents = paidCents || unconfirmedCents;
  return openCents && amountCents ? { amountCents, isPaid: paidCents > 0 } : undefined;
}

/** The same, with whom it is: for mails to a client whose request ends there. */
export async function moneyWith(tx: Database, { submission, artist }: Exchange) {
  const held = heldDeposit(await readDeposit(tx, submission.id));
  return held ? { held: { ...held, artist: artist.displayName, slug: artist.slug } } : {};
}

/** The money that is with artists who have passed these requests on. */
export async function leftDeposits(db: Database, which: SQL | undefined): Promise<LeftDeposit[]> {
  const passed = await db
    .select({ id: submissions.id, artist: { slug: artists.slug, displayName: artists.displayName } })
    .from(submissions)
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .where(and(eq(submissions.state, 'PASSED'), which))
    .orderBy(submissions.receivedAt);
  const depositOf = await readDeposits(
    db,
    passed.map(({ id }) => id),
  );
  return passed.flatMap(({ id, artist }) => {
    const held = heldDeposit(depositOf(id));
    return held ? { artist, ...held } : [];
  });
}
