import { and, eq, sql, type SQL } from 'drizzle-orm';
import type { Contact } from '../../contract/projects.ts';
import { shortClient } from '../../src/app/domain/short-texts.ts';
import { isOpenAccount } from '../auth/person.ts';
import { HttpError } from '../base/errors.ts';
import { currentRequest } from '../base/rate-limits.ts';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';
import { artists } from '../database/schema/artists.ts';
import { projects, studioRequests, submissions } from '../database/schema/projects.ts';
import { studios } from '../database/schema/studios.ts';
import { enqueueMail, type Mail, type Recipient } from '../outbox/enqueue.ts';
import type { TemplateData, TemplateName } from '../outbox/templates.ts';
import type { ProjectRow } from './project-access.ts';

export type SubmissionRow = typeof submissions.$inferSelect;

/** The artist to whom a request belongs. */
export interface Owner {
  readonly id: string;
  readonly userId: string;
}

/** A project at one artist, locked by the current transaction. */
export interface LockedSubmission {
  readonly submission: SubmissionRow;
  readonly project: ProjectRow;
  readonly contact: Contact;
  readonly artist: Owner & { slug: string; displayName: string };
  /** The studio that has assigned the project to this artist, as long as the artist works there. */
  readonly studioName: string | null;
}

export const ARTIST = {
  id: artists.id,
  userId: artists.userId,
  slug: artists.slug,
  displayName: artists.displayName,
};

const STUDIO_NAME = sql<string | null>`(SELECT ${studios.name} FROM ${studios}
  JOIN ${studioRequests} ON ${studioRequests.studioId} = ${studios.id}
  WHERE ${studioRequests.submissionId} = ${submissions.id} AND ${studioRequests.assigneeId} IS NOT NULL LIMIT 1)`;

/**
 * Locks the matching requests. To avoid deadlocks, always lock requests before the artist's calendar
 * (`lockCalendar`).
 */
export async function lockSubmissions(tx: Database, where: SQL | undefined): Promise<LockedSubmission[]> {
  const rows = await tx
    .select({
      submission: submissions,
      project: projects,
      artist: ARTIST,
      studioName: STUDIO_NAME,
      owner: users,
    })
    .from(submissions)
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .leftJoin(users, eq(users.id, projects.ownerId))
    .where(where)
    .orderBy(submissions.id)
    .for('update', { of: submissions });
  return rows.map(({ owner, ...row }) => ({ ...row, contact: contactOf(row.project, owner) }));
}

/**
 * Excludes artists who have closed their account, whose requests are about to be deleted. For queries that join
 * `artists`.
 */
export const isStillHere = sql`EXISTS (
  SELECT FROM ${users} WHERE ${users.id} = ${artists.userId} AND ${isOpenAccount})`;

/** Locks a single request. Throws a 404 if it doesn't exist, or if its artist has closed the account. */
export async function lockSubmission(tx: Database, where: SQL | undefined): Promise<LockedSubmission> {
  const [locked] = await lockSubmissions(tx, and(where, isStillHere));
  if (!locked) throw new HttpError('NOT_FOUND');
  return locked;
}

/** Finds the request with this id, if it belongs to this artist. */
export function whereRequest(artistId: string, id: string): SQL | undefined {
  return and(eq(submissions.id, id), eq(submissions.artistId, artistId));
}

/** Finds a request by its project and artist, as the client's URLs name it. */
export function whereReply(projectId: string, artistSlug: string): SQL | undefined {
  return and(eq(submissions.projectId, projectId), eq(artists.slug, artistSlug));
}

/** The contact details given with the project, or else those of its owner's account. */
export function contactOf(
  { contactName, contactEmail, contactPhone }: ProjectRow,
  owner: { name: string; email: string } | null,
): Contact {
  return {
    name: contactName ?? owner?.name ?? null,
    email: contactEmail ?? owner?.email ?? null,
    phone: contactPhone,
  };
}

/**
 * The recipient of emails about a project: its owner or the guest who sent it, at the email address given with the
 * project.
 */
export function clientOf({
  ownerId,
  contactEmail,
  contactLocale,
  sentAsGuest,
}: Pick<ProjectRow, 'ownerId' | 'contactEmail' | 'contactLocale' | 'sentAsGuest'>): Recipient | null {
  if (ownerId) return { userId: ownerId, email: contactEmail ?? undefined, sentAsGuest };
  return contactEmail ? { email: contactEmail, locale: contactLocale } : null;
}

/** Throws if the client can no longer be reached, so that the artist doesn't reply in vain. */
export function refuseIfClientGone(project: ProjectRow): void {
  if (!clientOf(project)) throw new HttpError('CLIENT_GONE');
}

/** An email without its recipient and without the data that identifies the request. */
type Notice<Name extends TemplateName, Known extends string> = Omit<Mail<Name>, 'to' | 'data'> & {
  readonly data: Omit<TemplateData<Name>, Known>;
};

/** Emails the client about the request. Adds the data that identifies it. */
export async function tellClient<Name extends TemplateName>(
  tx: Database,
  locked: LockedSubmission,
  notice: Notice<Name, 'token' | 'artist'>,
): Promise<void> {
  const to = clientOf(locked.project);
  const data = asToStranger({ ...forClient(locked), ...notice.data }) as TemplateData<Name>;
  if (to) await enqueueMail(tx, { ...notice, data, to });
}

/** Template fields with text written by users. */
const WORDS = ['question', 'text', 'note'];

/**
 * Anybody can sign up as an artist, and email strangers by sending themselves projects that contain other people's
 * email addresses. Until the artist's own address is verified, emails with their text count towards the limits for
 * strangers (`stranger`), and nothing in the email becomes a link (`isPlain`).
 */
export function asToStranger<Data extends object>(data: Data): Data {
  if (currentRequest()?.caller?.emailProven !== false) return data;
  const hasWords = Object.entries(data).some(([name, value]) => value && WORDS.includes(name));
  return { ...data, isPlain: true, ...(hasWords && { stranger: true }) };
}

/** Emails the artist about the request. Adds the data that identifies it. */
export async function tellArtist<Name extends TemplateName>(
  tx: Database,
  locked: LockedSubmission,
  notice: Notice<Name, 'id' | 'client'>,
): Promise<void> {
  const { submission, contact, artist } = locked;
  const request = { id: submission.id, client: shortClient(contact.name) };
  const data = { ...request, ...notice.data } as TemplateData<Name>;
  await enqueueMail(tx, { ...notice, data, to: { userId: artist.userId } });
}

/** Template data that identifies a request in emails to its client. */
export const forClient = ({ project, artist, studioName }: LockedSubmission) => ({
  token: project.publicToken,
  artist: artist.displayName,
  studio: studioName,
});

export async function requestIds(db: Database, where: SQL | undefined): Promise<string[]> {
  const rows = await db.select({ id: submissions.id }).from(submissions).where(where);
  return rows.map(({ id }) => id);
}
