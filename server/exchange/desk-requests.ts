import { and, eq, ne, notExists, sql } from 'drizzle-orm';
import { fromNow } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { studioRequests } from '../database/schema/projects.ts';
import { studioMembers } from '../database/schema/studios.ts';
import { Refusal } from '../errors.ts';
import type { Exchange } from './exchange.ts';

/** Closes the record that a studio's desk keeps of a request, when there is one. */
export async function archiveDeskRequest(tx: Database, submissionId: string, reason: string): Promise<void> {
  await tx
    .update(studioRequests)
    .set({ state: 'ARCHIVED', archivedAt: fromNow(), archiveReason: reason })
    .where(and(eq(studioRequests.submissionId, submissionId), ne(studioRequests.state, 'ARCHIVED')));
}

/** The artist takes up again what was closed, and so it is no longer closed for the desk. */
export async function reopenDeskRequest(tx: Database, submissionId: string): Promise<void> {
  await tx
    .update(studioRequests)
    .set({ state: 'ASSIGNED', archivedAt: null, archiveReason: null })
    .where(and(eq(studioRequests.submissionId, submissionId), eq(studioRequests.state, 'ARCHIVED')));
}

/** A request that the desk gave to an artist stays on its list when a colleague takes it over. */
export async function moveDeskRequest(
  tx: Database,
  fromSubmissionId: string,
  { submissionId, userId, by }: { submissionId: string; userId: string; by: string },
): Promise<void> {
  await tx
    .update(studioRequests)
    .set({ submissionId, assigneeId: sql`${studioMembers.id}`, assignedByName: by, assignedAt: fromNow() })
    .from(studioMembers)
    .where(
      and(
        eq(studioRequests.submissionId, fromSubmissionId),
        eq(studioMembers.studioId, studioRequests.studioId),
        eq(studioMembers.userId, userId),
      ),
    );
}

/** What came through a studio stays there when its artist has left. */
export async function refuseOfFormerStudio(tx: Database, { project, artist }: Exchange): Promise<void> {
  const membership = tx
    .select()
    .from(studioMembers)
    .where(and(eq(studioMembers.studioId, studioRequests.studioId), eq(studioMembers.userId, artist.userId)));
  const elsewhere = and(eq(studioRequests.projectId, project.id), notExists(membership));
  if (await tx.$count(studioRequests, elsewhere)) throw new Refusal('FORBIDDEN');
}
