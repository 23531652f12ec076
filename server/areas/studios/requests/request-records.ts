import { and, asc, desc, eq, inArray, ne, sql, type SQL } from 'drizzle-orm';
import type { Contact } from '../../../../contract/projects.ts';
import type { SubmissionState } from '../../../../contract/requests.ts';
import type { Pagination } from '../../../../contract/shared.ts';
import type {
  StudioRequest,
  StudioRequestCounts,
  StudioRequestDetail,
  StudioRequestState,
} from '../../../../contract/studio-requests.ts';
import { BUDGET_BANDS, timingOf } from '../../../../src/app/domain/brief/brief-options.ts';
import { formatShortName, shortClient } from '../../../../src/app/domain/short-texts.ts';
import type { Member } from '../../../auth/access.ts';
import { HttpError } from '../../../base/errors.ts';
import { isOver, statusNow } from '../../../calendar/entries.ts';
import type { Database } from '../../../database/connect.ts';
import { users } from '../../../database/schema/accounts.ts';
import { artists } from '../../../database/schema/artists.ts';
import { keptReplies, projects, studioRequests, submissions } from '../../../database/schema/projects.ts';
import { studioMembers } from '../../../database/schema/studios.ts';
import { leftDeposits } from '../../../submissions/deposits.ts';
import { clientOf, contactOf } from '../../../submissions/locked-submission.ts';
import type { ProjectRow } from '../../../submissions/project-access.ts';
import {
  needsOf,
  readSubmissions,
  type SubmissionDetails,
} from '../../../submissions/views/submission-details.ts';
import { memberName } from '../../../workplaces/members.ts';
import { placeLine, workplacesOf } from '../../../workplaces/workplace.ts';
import { briefOf, referencesOf } from '../../projects/records.ts';
import { readCandidates } from './candidates.ts';
import { seenBy, type StudioRequestRow } from './request-assignment.ts';

/** A request at the desk, with its state at the assigned artist. */
interface StudioRequestDetails {
  readonly row: StudioRequestRow;
  readonly project: ProjectRow;
  readonly assignee: string | null;
  /** Id of the assignee's artist page. */
  readonly pageId: string | null;
  readonly contact: Contact;
  readonly details: SubmissionDetails | undefined;
  /** The final state of the assignee's request, if they have deleted it since. */
  readonly ended: SubmissionState | null;
}

async function readDesk(
  db: Database,
  where: SQL | undefined,
  order?: SQL,
  { skip = 0, take }: Pagination = {},
): Promise<StudioRequestDetails[]> {
  const found = db
    .select({
      row: studioRequests,
      project: projects,
      assignee: memberName,
      pageId: artists.id,
      owner: users,
      ended: sql<SubmissionState | null>`(SELECT ${keptReplies.reply} ->> 'state' FROM ${keptReplies}
        WHERE ${keptReplies.projectId} = ${projects.id} AND ${keptReplies.artistSlug} = ${artists.slug}
        ORDER BY ${keptReplies.keptAt} DESC LIMIT 1)`,
    })
    .from(studioRequests)
    .innerJoin(projects, eq(projects.id, studioRequests.projectId))
    .leftJoin(users, eq(users.id, projects.ownerId))
    .leftJoin(studioMembers, eq(studioMembers.id, studioRequests.assigneeId))
    .leftJoin(artists, eq(artists.userId, studioMembers.userId))
    .where(where)
    .orderBy(...(order ? [order] : []), studioRequests.id)
    .offset(skip);
  const rows = await (take ? found.limit(take) : found);
  const ids = rows.flatMap(({ row }) => row.submissionId ?? []);
  const allDetails = ids.length ? await readSubmissions(db, inArray(submissions.id, ids)) : [];
  const detailsOf = new Map(allDetails.map((details) => [details.submission.id, details]));
  return rows.map(({ owner, ...request }) => ({
    ...request,
    contact: contactOf(request.project, owner),
    details: detailsOf.get(request.row.submissionId ?? ''),
  }));
}

const ORDER: Readonly<Record<StudioRequestState, SQL>> = {
  UNASSIGNED: asc(studioRequests.receivedAt),
  ASSIGNED: desc(studioRequests.assignedAt),
  ARCHIVED: desc(studioRequests.archivedAt),
};

export async function listRequests(
  db: Database,
  member: Member,
  state: StudioRequestState,
  pagination: Pagination,
): Promise<StudioRequest[]> {
  const where = and(seenBy(member), eq(studioRequests.state, state));
  const requests = await readDesk(db, where, ORDER[state], pagination);
  return requests.map((request) => toRequest(request, member));
}

export async function countRequests(db: Database, member: Member): Promise<StudioRequestCounts> {
  const { state } = studioRequests;
  const rows = await db
    .select({ state, count: sql<number>`count(*)::int` })
    .from(studioRequests)
    .where(seenBy(member))
    .groupBy(state);
  const none = { UNASSIGNED: 0, ASSIGNED: 0, ARCHIVED: 0 };
  return { ...none, ...Object.fromEntries(rows.map(({ state, count }) => [state, count])) };
}

async function readOne(db: Database, member: Member, id: string): Promise<StudioRequestDetails> {
  const [request] = await readDesk(db, and(seenBy(member), eq(studioRequests.id, id)));
  if (!request) throw new HttpError('NOT_FOUND');
  return request;
}

export async function studioRequest(db: Database, member: Member, id: string): Promise<StudioRequest> {
  return toRequest(await readOne(db, member, id), member);
}

export async function requestDetail(db: Database, member: Member, id: string): Promise<StudioRequestDetail> {
  const request = await readOne(db, member, id);
  const { row, project } = request;
  // Once the client is gone, only artists with an appointment see the photos. See `deletePhotos`.
  const references = clientOf(project) ? (await referencesOf(db, [project.id]))(project.id) : [];
  const contact = seesContacts(request, member) ? request.contact : null;
  const { projectId, state } = submissions;
  return {
    ...toRequest(request, member),
    references,
    // Leaves out an artist who has an appointment, because the deposit is for that appointment.
    leftDeposits: await leftDeposits(db, and(eq(projectId, project.id), ne(state, 'ACCEPTED'))),
    brief: { ...briefOf(project, references), contact },
    referenceCount: references.length,
    notes: project.notes,
    contact: contact && { email: contact.email, phone: contact.phone },
    source: row.source,
    assignedByName: row.assignedByName,
    sessionPlace: await sessionPlace(db, request),
    submissionId: row.submissionId,
    candidates: member.permissions.ownOnly ? [] : await readCandidates(db, member.studioId, project),
  };
}

/** Returns the session's place if it isn't in this studio. Null if the artist won't be there. */
async function sessionPlace(
  db: Database,
  { row, details }: StudioRequestDetails,
): Promise<StudioRequestDetail['sessionPlace']> {
  const [session] = details?.bookings ?? [];
  if (!session) return undefined;
  const [place] = await workplacesOf(db, [session]);
  if (!place) return isOver(session) ? undefined : null;
  return session.studioId === row.studioId ? undefined : (placeLine(place) ?? undefined);
}

/**
 * Whether the member may see the client's contact details. The desk may see them while the request is assigned. The
 * assigned artist may see them once the request is accepted. An artist without a page may see them until they decline,
 * because they have no other way to reply.
 */
function seesContacts({ row, pageId, details }: StudioRequestDetails, { permissions }: Member): boolean {
  if (row.state !== 'ASSIGNED') return false;
  return !permissions.ownOnly || (pageId ? details?.submission.state === 'ACCEPTED' : !row.declinedAt);
}

function toRequest(request: StudioRequestDetails, member: Member): StudioRequest {
  const { row, project, assignee, contact, details, ended } = request;
  const { zones, styles, sizeCm, budgetBand, timeWindow } = briefOf(project, []);
  const session = details?.bookings[0];
  const clientShort = formatShortName(shortClient(contact.name));
  return {
    id: row.id,
    state: row.state,
    receivedAt: row.receivedAt,
    assignedAt: row.assignedAt ?? undefined,
    archivedAt: row.archivedAt ?? undefined,
    assignee: row.assigneeId && assignee ? { id: row.assigneeId, name: assignee } : undefined,
    formerAssignee:
      row.state === 'ASSIGNED' && !row.assigneeId && details ? details.artist.displayName : undefined,
    submissionState: details?.submission.state ?? ended ?? (row.declinedAt ? 'DECLINED' : undefined),
    needs: details && needsOf(details),
    session: session && {
      status: statusNow(session),
      startsAt: session.startsAt,
      isOnly: details.proposal?.sessions === 1,
    },
    archiveReason: row.archiveReason ?? undefined,
    zones,
    placementLabel: zones.map(({ name }) => name).join(' + '),
    styles,
    styleLabel: styles.map(({ name }) => name).join(' + '),
    sizeCm,
    sizeLabel: sizeCm ? `${sizeCm} cm` : '',
    budgetLabel: budgetLabel(budgetBand),
    availabilityLabel: timingLabel(timeWindow),
    clientShort,
    clientName: (seesContacts(request, member) && contact.name) || clientShort,
    clientCity: project.originCity,
  };
}

function budgetLabel(band: ProjectRow['budgetBand']): StudioRequest['budgetLabel'] {
  const label = BUDGET_BANDS.find(({ id }) => id === band && id !== 'UNKNOWN')?.label ?? '';
  return label as StudioRequest['budgetLabel'];
}

function timingLabel(window: ProjectRow['timeWindow']): StudioRequest['availabilityLabel'] {
  return (window ? timingOf(window).label : '') as StudioRequest['availabilityLabel'];
}
