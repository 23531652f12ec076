import { and, eq, inArray, sql, type SQL } from 'drizzle-orm';
import type { Contact } from '../../contract/projects.ts';
import { isOpenAccount } from '../auth/person.ts';
import { Refusal } from '../base/errors.ts';
import { currentCall } from '../base/limits.ts';
import { shortClient } from '../calendar/client-name.ts';
import { isKept, STATUS_NOW } from '../calendar/entries.ts';
import type { Database } from '../database/connect.ts';
import { users } from '../database/schema/accounts.ts';
import { artists } from '../database/schema/artists.ts';
import { calendarEntries } from '../database/schema/calendar.ts';
import { projects, submissions } from '../database/schema/projects.ts';
import { enqueueMail, type Mail, type Recipient } from '../outbox/enqueue.ts';
import type { TemplateName } from '../outbox/templates.ts';
import type { ProjectRow } from './project-access.ts';
import { stageOf, type Stage } from './stages.ts';

export type SubmissionRow = typeof submissions.$inferSelect;

/** The artist whose request and calendar it is. */
export interface Owner {
  readonly id: string;
  readonly userId: string;
}

/** A project at one artist, while a transaction is the only one to move it on. */
export interface Exchange {
  readonly submission: SubmissionRow;
  readonly stage: Stage;
  readonly project: ProjectRow;
  readonly contact: Contact;
  readonly artist: Owner & { slug: string; displayName: string };
}

export const ARTIST = {
  id: artists.id,
  userId: artists.userId,
  slug: artists.slug,
  displayName: artists.displayName,
};

/**
 * Locks what the condition names, in the order in which everybody does: first the request, then the person
 * whose calendar it touches (`lockCalendar`).
 */
export async function lockExchanges(tx: Database, which: SQL | undefined): Promise<Exchange[]> {
  const rows = await tx
    .select({ submission: submissions, project: projects, artist: ARTIST, owner: users })
    .from(submissions)
    .innerJoin(projects, eq(projects.id, submissions.projectId))
    .innerJoin(artists, eq(artists.id, submissions.artistId))
    .leftJoin(users, eq(users.id, projects.ownerId))
    .where(which)
    .orderBy(submissions.id)
    .for('update', { of: submissions });
  const accepted = rows.filter(({ submission }) => submission.state === 'ACCEPTED');
  // Read after the lock: whoever held it before may have changed the appointments.
  const statusesOf = await bookingStatuses(
    tx,
    accepted.map(({ submission }) => submission.id),
  );
  return rows.map(({ owner, ...row }) => ({
    ...row,
    stage: stageOf(row.submission.state, statusesOf(row.submission.id)),
    contact: contactOf(row.project, owner),
  }));
}

/** For queries that join artists. What was sent to one who has closed the account is about to go. */
export const isStillHere = sql`EXISTS (
  SELECT FROM ${users} WHERE ${users.id} = ${artists.userId} AND ${isOpenAccount})`;

/** For whoever moves a request on. */
export async function lockExchange(tx: Database, which: SQL | undefined): Promise<Exchange> {
  const [exchange] = await lockExchanges(tx, and(which, isStillHere));
  if (!exchange) throw new Refusal('NOT_FOUND');
  return exchange;
}

/** A request as its artist names it. Another artist's does not exist. */
export function requestOf(artistId: string, id: string): SQL | undefined {
  return and(eq(submissions.id, id), eq(submissions.artistId, artistId));
}

/** A request as its client names it: by the project and the artist's page. */
export function replyOf(projectId: string, artistSlug: string): SQL | undefined {
  return and(eq(submissions.projectId, projectId), eq(artists.slug, artistSlug));
}

async function bookingStatuses(tx: Database, submissionIds: readonly string[]) {
  if (!submissionIds.length) return () => [];
  const { submissionId } = calendarEntries;
  const rows = await tx
    .select({ submissionId, status: STATUS_NOW })
    .from(calendarEntries)
    .where(and(inArray(submissionId, [...submissionIds]), isKept));
  const ofRequests = Map.groupBy(rows, (row) => row.submissionId);
  return (id: string) => (ofRequests.get(id) ?? []).map(({ status }) => status);
}

/** What the sender gave, else what the account knows. */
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

/** Whom to write to about a project, at the address that was given with it: its owner, or the guest who sent it. */
export function clientOf({
  ownerId,
  contactEmail,
  contactLocale,
}: Pick<ProjectRow, 'ownerId' | 'contactEmail' | 'contactLocale'>): Recipient | null {
  if (ownerId) return { userId: ownerId, email: contactEmail ?? undefined };
  return contactEmail ? { email: contactEmail, locale: contactLocale } : null;
}

/** Nobody should work on an answer that has no reader. */
export function refuseUnread(project: ProjectRow): void {
  if (!clientOf(project)) throw new Refusal('CLIENT_GONE');
}

type Notice<Name extends TemplateName> = Omit<Mail<Name>, 'to'>;

export async function tellClient<Name extends TemplateName>(
  tx: Database,
  { project }: Exchange,
  notice: Notice<Name>,
): Promise<void> {
  const to = clientOf(project);
  if (to) await enqueueMail(tx, { ...notice, data: asToStranger(notice.data), to });
}

/** How mails name what somebody has written. */
const WORDS = ['question', 'text', 'note'];

/**
 * Anybody can sign up as an artist, and send themselves projects with a stranger's address. Until their own has shown to be
 * theirs, their words are mailed as to strangers, and with `isPlain` nothing in the mail becomes a link: those stand on our
 * pages alone.
 */
export function asToStranger<Data extends object>(data: Data): Data {
  if (currentCall()?.caller?.emailProven !== false) return data;
  const hasWords = Object.entries(data).some(([name, value]) => value && WORDS.includes(name));
  return { ...data, isPlain: true, ...(hasWords && { stranger: true }) };
}

export async function tellArtist<Name extends TemplateName>(
  tx: Database,
  { artist }: Exchange,
  notice: Notice<Name>,
): Promise<void> {
  await enqueueMail(tx, { ...notice, to: { userId: artist.userId } });
}

/** How a mail to the client names project and artist, and one to the artist request and client. */
export const forClient = ({ project, artist }: Exchange) => ({
  token: project.publicToken,
  artist: artist.displayName,
});
export const forArtist = ({ submission, contact }: Exchange) => ({
  id: submission.id,
  client: shortClient(contact.name),
});

export async function requestIds(db: Database, which: SQL | undefined): Promise<string[]> {
  const rows = await db.select({ id: submissions.id }).from(submissions).where(which);
  return rows.map(({ id }) => id);
}
