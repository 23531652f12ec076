import { and, eq, inArray, sql } from 'drizzle-orm';
import { PHONE_MAX } from '../../../contract/limits.ts';
import type { SendRequest } from '../../../contract/projects.ts';
import { missingItems } from '../../../src/app/domain/brief/brief-missing.ts';
import type { LocaleCode } from '../../../src/app/domain/locales.ts';
import type { Caller } from '../../auth/sessions.ts';
import { isoNow } from '../../base/clock.ts';
import { emailAddress } from '../../base/email-address.ts';
import { HttpError } from '../../base/errors.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { artists } from '../../database/schema/artists.ts';
import { projects } from '../../database/schema/projects.ts';
import { enqueueMail } from '../../outbox/enqueue.ts';
import { openSubmission } from '../../submissions/lifecycle/open.ts';
import { knowsContacts, lockProject, type ProjectRow } from '../../submissions/project-access.ts';
import { ownerOf, sourceTitle } from './drafts.ts';
import { currentTarget } from './targets.ts';

/** Who sends a project, and the language for mails to a guest. */
export interface Sender {
  readonly caller: Caller | null;
  readonly locale: LocaleCode;
}

type SenderContact = Pick<SendRequest, 'contactName' | 'contactEmail' | 'contactPhone'>;

/** Sends a project to its artists. Idempotent: repeated and concurrent calls change nothing. */
export function sendProject(
  db: Database,
  token: string,
  body: SendRequest,
  sender: Sender,
): Promise<ProjectRow> {
  return db.transaction(async (tx) => {
    const draft = await lockProject(tx, token, sender.caller);
    if (draft.status === 'SENT') return draft;
    const recipients = await recipientsOf(tx, draft, body.artistIds);
    const project = await markSent(tx, draft, body, sender);
    // Sorted by id, so that two projects for the same artists can't deadlock.
    for (const artistId of recipients.sort()) await openSubmission(tx, project, artistId);
    const [names] = await tx
      .select({
        sentTo: sql<string>`string_agg(${artists.displayName}, ' · ')`,
        isPlain: sql<boolean>`bool_or(${users.emailProvenAt} IS NULL)`,
      })
      .from(artists)
      .innerJoin(users, eq(users.id, artists.userId))
      .where(inArray(artists.id, recipients));
    await confirmToGuest(tx, project, names);
    return project;
  });
}

async function recipientsOf(
  tx: Database,
  draft: ProjectRow,
  chosen: string[] | undefined,
): Promise<string[]> {
  refuseIncomplete(draft);
  if (draft.entryMode === 'STUDIO') throw new HttpError('INVALID');
  if (draft.entryMode !== 'DISCOVERY') {
    const { refusal, columns } = await currentTarget(tx, draft);
    if (refusal || !columns.targetArtistId) throw new HttpError(refusal ?? 'TARGET_CLOSED');
    return [columns.targetArtistId];
  }
  if (!chosen) throw new HttpError('INVALID');
  const open = await tx
    .select({ id: artists.id })
    .from(artists)
    .where(and(inArray(artists.id, chosen), artists.published));
  if (open.length < chosen.length) throw new HttpError('TARGET_CLOSED');
  return open.map(({ id }) => id);
}

export function refuseIncomplete(draft: ProjectRow): void {
  const missing = missingItems(draft);
  if (missing.length) throw new HttpError('BRIEF_INCOMPLETE', { missing });
}

/**
 * Marks the draft as sent, with its own copy of the sender's contact details. A sender who isn't signed in to the
 * draft's account counts as a guest, and the project leaves the account.
 */
export async function markSent(
  tx: Database,
  draft: ProjectRow,
  contact: SenderContact,
  { caller, locale }: Sender,
): Promise<ProjectRow> {
  const known = knowsContacts(caller, draft) ? draft : null;
  const name = contact.contactName || caller?.name || known?.contactName;
  const email = contact.contactEmail || caller?.email || known?.contactEmail;
  const phone = contact.contactPhone || known?.contactPhone || null;
  if (!name || !email) throw new HttpError('CONTACT_REQUIRED');
  if (phone && phone.length > PHONE_MAX) throw new HttpError('PHONE_TOO_LONG');
  const ownerId = known && (known.ownerId ?? ownerOf(caller));
  const [project] = await tx
    .update(projects)
    .set({
      status: 'SENT',
      sentAt: isoNow(),
      // Shows the artist which design or wanted post is meant.
      title: draft.title ?? sourceTitle(draft),
      ownerId,
      sentAsGuest: ownerId === null,
      contactName: name,
      contactEmail: emailAddress(email),
      contactLocale: caller?.locale ?? locale,
      contactPhone: phone,
    })
    .where(eq(projects.id, draft.id))
    .returning();
  return project;
}

/**
 * Mails guests the link to their project, which is their only way back to it. The mail names the recipients, so that
 * guests can tell their projects apart.
 */
export async function confirmToGuest(
  tx: Database,
  project: ProjectRow,
  names: { sentTo: string; isPlain: boolean; atDesk?: boolean },
): Promise<void> {
  const { ownerId, contactEmail: email, contactLocale: locale, publicToken: token } = project;
  if (ownerId || !email) return;
  await enqueueMail(tx, { template: 'project-sent', to: { email, locale }, data: { token, ...names } });
}
