import { and, eq, inArray, or, sql, type SQL } from 'drizzle-orm';
import type { BriefSource } from '../../contract/projects.ts';
import { isDesignFree, isOnOffer } from '../artists/designs.ts';
import { DAY, isoNow } from '../base/clock.ts';
import { HttpError } from '../base/errors.ts';
import { addHits, countersOf, readAllowedFrom } from '../base/rate-counters.ts';
import { callerOf, currentRequest } from '../base/rate-limits.ts';
import type { Database } from '../database/connect.ts';
import { beforeCommit, isInRequestTransaction } from '../database/request-transaction.ts';
import { users } from '../database/schema/accounts.ts';
import { flashDesigns } from '../database/schema/artists.ts';
import { projects, submissions } from '../database/schema/projects.ts';
import { cancelQueued, enqueueMail } from '../outbox/enqueue.ts';
import { clientOf, type LockedSubmission } from './locked-submission.ts';
import type { ProjectRow } from './project-access.ts';
import { OPEN_STATES } from './stages.ts';

/** The flash design that the project asks this artist for. Null for colleagues, as a design belongs to its artist. */
const designAt = ({ sourceFlashId, targetArtistId }: ProjectRow, artistId: string): string | null =>
  targetArtistId === artistId ? sourceFlashId : null;

/**
 * Limit per IP address, which all visitors of a convention share. Beyond it, clients can still ask for designs, but
 * no longer reserve them.
 */
const HOLDS = [{ within: DAY, perIp: 200 }];

/**
 * Reserves the project's flash design, if any, for 24 hours, so that the artist can respond. Returns false if another
 * client has it. Of several concurrent requests, only one succeeds.
 */
export async function holdDesign(
  tx: Database,
  project: ProjectRow,
  request: { id: string; artistId: string },
): Promise<boolean> {
  const designId = designAt(project, request.artistId);
  if (!designId) return true;
  const isFree = and(eq(flashDesigns.id, designId), isDesignFree);
  const call = currentRequest();
  const counters = call ? countersOf('hold', HOLDS, callerOf(call)) : [];
  if (await readAllowedFrom(tx, counters)) return (await tx.$count(flashDesigns, isFree)) > 0;
  const count = () => addHits(tx, counters, 1);
  // Counted last, so that others at the convention don't have to wait for the lock.
  if (isInRequestTransaction()) beforeCommit(count);
  else await count();
  const held = await tx
    .update(flashDesigns)
    .set({ status: 'RESERVED', reservedUntil: isoNow(DAY), heldBy: request.id })
    .where(isFree)
    .returning({ id: flashDesigns.id });
  return held.length > 0;
}

/**
 * The design that the request asks for, if this request has it or nobody does. After a cancelled appointment, the
 * client can still take another date, even past the design's last day on sale.
 */
function designWithinReach({ submission, project, artist }: LockedSubmission): SQL | undefined {
  const { id, heldBy, status } = flashDesigns;
  const isHeld = and(eq(heldBy, submission.id), eq(status, 'RESERVED'));
  const designId = designAt(project, artist.id);
  return designId ? or(isHeld, and(eq(id, designId), isOnOffer)) : isHeld;
}

/**
 * Who has the designs that these projects ask for. A reservation may expire before the artist responds, and the
 * design may go to another client.
 */
export async function designHolds(
  db: Database,
  projectIds: readonly string[],
): Promise<Map<string, Pick<BriefSource, 'holdUntil' | 'taken'>>> {
  const { id, heldBy, reservedUntil } = flashDesigns;
  const rows = await db
    .select({ projectId: projects.id, holder: submissions.projectId, until: reservedUntil })
    .from(projects)
    .innerJoin(flashDesigns, eq(id, projects.sourceFlashId))
    .innerJoin(submissions, eq(submissions.id, heldBy))
    .where(and(inArray(projects.id, [...projectIds]), sql`NOT ${isOnOffer}`));
  return new Map(
    rows.map(({ projectId, holder, until }) => {
      const taken = holder !== projectId;
      return [projectId, { taken, holdUntil: taken ? null : until }];
    }),
  );
}

/** Whether the design that a request asks for has gone to another client. */
export async function isDesignTaken(db: Database, project: ProjectRow, artistId: string): Promise<boolean> {
  if (!designAt(project, artistId)) return false;
  return (await designHolds(db, [project.id])).get(project.id)?.taken ?? false;
}

/** Reserves or sells the request's design, if it has one. Throws if another client has it. */
async function takeDesign(
  tx: Database,
  locked: LockedSubmission,
  state: { status: 'RESERVED' | 'SOLD'; reservedUntil: SQL | null },
): Promise<void> {
  const { submission, project, artist } = locked;
  const taken = await tx
    .update(flashDesigns)
    .set({ ...state, heldBy: submission.id })
    .where(designWithinReach(locked))
    .returning({ id: flashDesigns.id });
  if (!taken.length && (await isDesignTaken(tx, project, artist.id))) throw new HttpError('FLASH_TAKEN');
}

/** Reserves the request's design at least until `until`. */
export async function keepDesign(tx: Database, locked: LockedSubmission, until: string): Promise<void> {
  const reservedUntil = sql`greatest(${flashDesigns.reservedUntil}, ${until}::timestamptz)`;
  await takeDesign(tx, locked, { status: 'RESERVED', reservedUntil });
}

/**
 * Shortens the design's reservation after a date is withdrawn. It then ends with the latest date that is still offered,
 * or in 24 hours if there is none.
 */
export async function shortenHold(tx: Database, submissionId: string, lastDate = isoNow(DAY)): Promise<void> {
  const { heldBy, status } = flashDesigns;
  await tx
    .update(flashDesigns)
    .set({ reservedUntil: lastDate })
    .where(and(eq(heldBy, submissionId), eq(status, 'RESERVED')));
}

/** Sells the request's design, if it has one. `announceSale` notifies the other clients who asked for it. */
export function sellDesign(tx: Database, locked: LockedSubmission): Promise<void> {
  return takeDesign(tx, locked, { status: 'SOLD', reservedUntil: null });
}

/** Cause of emails about the sale of a design. Unsent ones are dropped if the design becomes available again. */
const saleCause = (submissionId: string) => `flash ${submissionId}`;

/**
 * Emails the other clients who asked for the design that this request has bought, if any. Needs a confirmed date: one
 * that still waits for its deposit may be cancelled, which makes the design available again.
 */
export async function announceSale(
  tx: Database,
  { submission, project, artist }: LockedSubmission,
): Promise<void> {
  const { sourceFlashId, ownerId, contactEmail } = projects;
  // Skips the buyer's own earlier requests: once a reservation has expired, clients may ask for the design again.
  const isBuyer = sql`(${ownerId} = ${project.ownerId} OR ${contactEmail} = ${project.contactEmail})`;
  const others = await tx
    .select({
      id: submissions.id,
      project: projects,
      title: flashDesigns.title,
      // `isPlain` depends on the artist's account, because the current user isn't always the artist.
      isPlain: sql<boolean>`${users.emailProvenAt} IS NULL`,
    })
    .from(submissions)
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .innerJoin(flashDesigns, eq(flashDesigns.id, sourceFlashId))
    .innerJoin(users, eq(users.id, artist.userId))
    .where(
      and(
        eq(flashDesigns.heldBy, submission.id),
        eq(flashDesigns.status, 'SOLD'),
        eq(submissions.artistId, artist.id),
        inArray(submissions.state, OPEN_STATES),
        sql`${isBuyer} IS NOT TRUE`,
      ),
    );
  for (const { id, project, title, isPlain } of others) {
    const to = clientOf(project);
    const data = {
      token: project.publicToken,
      artist: artist.displayName,
      title,
      isPlain,
      stranger: isPlain,
    };
    const dedupeKey = `flash-taken:${id}:${submission.id}`;
    const cause = saleCause(submission.id);
    if (to) await enqueueMail(tx, { template: 'flash-taken', to, data, cause, dedupeKey });
  }
}

/** Makes the request's design available again, whether it was reserved or sold. */
export async function releaseDesigns(tx: Database, submissionId: string): Promise<void> {
  await tx
    .update(flashDesigns)
    .set({ status: 'AVAILABLE', reservedUntil: null, heldBy: null })
    .where(eq(flashDesigns.heldBy, submissionId));
  await cancelQueued(tx, saleCause(submissionId));
}
