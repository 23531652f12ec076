import { and, eq, inArray, or, sql, type SQL } from 'drizzle-orm';
import { isDesignFree, isOnOffer } from '../artists/designs.ts';
import { DAY, fromNow } from '../base/clock.ts';
import { addHits, countersOf, readTurn } from '../base/counters.ts';
import { Refusal } from '../base/errors.ts';
import { callerOf, currentCall } from '../base/limits.ts';
import type { Database } from '../database/connect.ts';
import { flashDesigns } from '../database/schema/artists.ts';
import { projects, submissions } from '../database/schema/projects.ts';
import { doLast, isOneTransaction } from '../database/whole-calls.ts';
import type { Exchange } from './exchange.ts';
import type { ProjectRow } from './project-access.ts';

/** What a project asks for with one artist. A design is its artist's alone: with a colleague there is none. */
const designAt = ({ sourceFlashId, targetArtistId }: ProjectRow, artistId: string): string | null =>
  targetArtistId === artistId ? sourceFlashId : null;

/** All visitors of a fair share one network. Beyond that they can still ask for designs, but so can others. */
const HOLDS = [{ within: DAY, perIp: 200 }];

/**
 * Holds the design that the project asks for, if any, for the day that the artist has to answer. False when
 * somebody else has it: of several at once one wins.
 */
export async function holdDesign(
  tx: Database,
  project: ProjectRow,
  request: { id: string; artistId: string },
): Promise<boolean> {
  const designId = designAt(project, request.artistId);
  if (!designId) return true;
  const isFree = and(eq(flashDesigns.id, designId), isDesignFree);
  const call = currentCall();
  const counters = call ? countersOf('hold', HOLDS, callerOf(call)) : [];
  if (await readTurn(tx, counters)) return (await tx.$count(flashDesigns, isFree)) > 0;
  const count = () => addHits(tx, counters, 1);
  // Everybody else at the fair would wait for all of the call.
  if (isOneTransaction()) doLast(count);
  else await count();
  const held = await tx
    .update(flashDesigns)
    .set({ status: 'RESERVED', reservedUntil: fromNow(DAY), heldBy: request.id })
    .where(isFree)
    .returning({ id: flashDesigns.id });
  return held.length > 0;
}

/**
 * The design that a request asks for, while the request holds it or nobody does: a cancelled appointment has put
 * it back on the wall, but the client can still take another date, also after the day until which others could ask.
 */
function designWithinReach({ submission, project, artist }: Exchange): SQL | undefined {
  const { id, heldBy, status } = flashDesigns;
  const isHeld = and(eq(heldBy, submission.id), eq(status, 'RESERVED'));
  const designId = designAt(project, artist.id);
  return designId ? or(isHeld, and(eq(id, designId), isOnOffer)) : isHeld;
}

/** What has become of the design that a project asks for, while some client has it. */
interface DesignHold {
  /** Until when it waits for the project's client. */
  readonly until: string | null;
  /** Another client has it. */
  readonly taken: boolean;
}

/** An artist may answer when the hold has run out: by then the design can be somebody else's. */
export async function designHolds(
  db: Database,
  projectIds: readonly string[],
): Promise<Map<string, DesignHold>> {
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
      return [projectId, { taken, until: taken ? null : until }];
    }),
  );
}

/** Whether the design that a request asks for has gone to another client. */
export async function isDesignTaken(db: Database, project: ProjectRow, artistId: string): Promise<boolean> {
  if (!designAt(project, artistId)) return false;
  return (await designHolds(db, [project.id])).get(project.id)?.taken ?? false;
}

/** Gives the request its design, if it asks for one. Refuses when somebody else has it. */
async function takeDesign(
  tx: Database,
  exchange: Exchange,
  state: { status: 'RESERVED' | 'SOLD'; reservedUntil: SQL | null },
): Promise<void> {
  const { submission, project, artist } = exchange;
  const taken = await tx
    .update(flashDesigns)
    .set({ ...state, heldBy: submission.id })
    .where(designWithinReach(exchange))
    .returning({ id: flashDesigns.id });
  if (!taken.length && (await isDesignTaken(tx, project, artist.id))) throw new Refusal('FLASH_TAKEN');
}

/** Holds the request's design at least until then. */
export async function keepDesign(tx: Database, exchange: Exchange, until: string): Promise<void> {
  const reservedUntil = sql`greatest(${flashDesigns.reservedUntil}, ${until}::timestamptz)`;
  await takeDesign(tx, exchange, { status: 'RESERVED', reservedUntil });
}

/** A date that kept the design is no longer on offer: the hold ends with the last one that is, or in a day. */
export async function shortenHold(
  tx: Database,
  submissionId: string,
  lastDate = fromNow(DAY),
): Promise<void> {
  const { heldBy, status } = flashDesigns;
  await tx
    .update(flashDesigns)
    .set({ reservedUntil: lastDate })
    .where(and(eq(heldBy, submissionId), eq(status, 'RESERVED')));
}

export async function sellDesign(tx: Database, exchange: Exchange): Promise<void> {
  await takeDesign(tx, exchange, { status: 'SOLD', reservedUntil: null });
}

/** Puts the request's design back on the wall, held or sold. */
export async function releaseDesigns(tx: Database, submissionId: string): Promise<void> {
  await tx
    .update(flashDesigns)
    .set({ status: 'AVAILABLE', reservedUntil: null, heldBy: null })
    .where(eq(flashDesigns.heldBy, submissionId));
}
