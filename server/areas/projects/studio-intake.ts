import { and, eq, isNotNull, sql } from 'drizzle-orm';
import type { StudioIntakeBody } from '../../../contract/projects.ts';
import { isoNow } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { artists } from '../../database/schema/artists.ts';
import { studioRequests } from '../../database/schema/projects.ts';
import { studioMembers, studios } from '../../database/schema/studios.ts';
import { forDesk, tellStudio } from '../../outbox/studio-notices.ts';
import { openSubmission } from '../../submissions/lifecycle/open.ts';
import { lockProject, type ProjectRow } from '../../submissions/project-access.ts';
import { isActiveMember, isPublicStudio } from '../../workplaces/members.ts';
import { confirmToGuest, markSent, refuseIncomplete, type Sender } from './sending.ts';

/**
 * Sends a project to a studio: to its desk, or to the member whom the client prefers. Returns whether the project is
 * assigned to a member. Repeated calls change nothing.
 */
export function sendToStudio(
  db: Database,
  slug: string,
  { projectToken, memberId, ...contact }: StudioIntakeBody,
  sender: Sender,
): Promise<boolean> {
  return db.transaction(async (tx) => {
    // Locks the studio, so that it can't close and its members can't leave while the project is being sent.
    const [studio] = await tx
      .select()
      .from(studios)
      .where(and(eq(studios.slug, slug), isPublicStudio))
      .for('share');
    const draft = await lockProject(tx, projectToken, sender.caller);
    if (draft.status === 'SENT') return isAssigned(tx, draft);
    refuseIncomplete(draft);
    const member = memberId ? await findMember(tx, memberId) : undefined;
    const isOpen = member ? studio?.allowDirectArtistRequests : studio?.acceptsStudioRequests;
    if (!isOpen) throw new HttpError('TARGET_CLOSED');
    if (draft.targetStudioId !== studio.id) throw new HttpError('INVALID');
    if (member && member.studioId !== studio.id) throw new HttpError('INVALID');
    const project = await markSent(tx, draft, contact, sender);

    const submissionId = member?.artistId ? await openSubmission(tx, project, member.artistId) : null;
    const request = { studioId: studio.id, projectId: project.id };
    await tx.insert(studioRequests).values(
      member
        ? {
            ...request,
            source: 'DIRECT',
            state: 'ASSIGNED',
            submissionId,
            assigneeId: member.id,
            assignedAt: isoNow(),
          }
        : { ...request, source: 'STUDIO' },
    );
    if (!submissionId) {
      const data = forDesk(studio, project);
      await tellStudio(tx, studio.id, 'NEW_REQUEST', { template: 'studio-request', data });
    }
    // A studio's name may look like a website. It only becomes a link in the mail if the founder's email address is
    // verified.
    const founder = and(sql`${users.id} = ${studio.createdBy}`, isNotNull(users.emailProvenAt));
    const isPlain = !(await tx.$count(users, founder));
    await confirmToGuest(tx, project, { sentTo: studio.name, isPlain, atDesk: !submissionId });
    return Boolean(member);
  });
}

async function isAssigned(tx: Database, { id }: ProjectRow): Promise<boolean> {
  const [request] = await tx
    .select({ state: studioRequests.state })
    .from(studioRequests)
    .where(eq(studioRequests.projectId, id));
  if (!request) throw new HttpError('ALREADY_SENT');
  return request.state === 'ASSIGNED';
}

/** Returns undefined if the member has left the studio. Its desk then assigns the project. */
async function findMember(tx: Database, memberId: string) {
  const [member] = await tx
    .select({ id: studioMembers.id, studioId: studioMembers.studioId, artistId: artists.id })
    .from(studioMembers)
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(and(eq(studioMembers.id, memberId), isActiveMember));
  return member;
}
