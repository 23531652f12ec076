import { and, eq, gt, lte } from 'drizzle-orm';
import { DAY, fromNow } from '../clock.ts';
import type { Database } from '../database/connect.ts';
import { projects, studioRequests } from '../database/schema/projects.ts';
import { studios } from '../database/schema/studios.ts';
import { tellStudio } from './notices.ts';

/** Tells the desk of what has lain there for a day. After another one a server that stood still lets it rest. */
export async function remindOfUnassigned(db: Database): Promise<void> {
  const { id, state, receivedAt } = studioRequests;
  const waiting = await db
    .select({ id, project: projects, studio: { id: studios.id, name: studios.name } })
    .from(studioRequests)
    .innerJoin(projects, eq(projects.id, studioRequests.projectId))
    .innerJoin(studios, eq(studios.id, studioRequests.studioId))
    .where(and(eq(state, 'UNASSIGNED'), lte(receivedAt, fromNow(-DAY)), gt(receivedAt, fromNow(-2 * DAY))));
  for (const { id, project, studio } of waiting) {
    const { zoneSlugs, styleSlugs, sizeCm } = project;
    await tellStudio(db, studio.id, 'REQUEST_UNASSIGNED_24H', {
      template: 'studio-unassigned',
      data: { studioId: studio.id, studio: studio.name, zoneSlugs, styleSlugs, sizeCm },
      dedupeKey: `unassigned:${id}`,
    });
  }
}
