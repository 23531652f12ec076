/** Stores visitors' entries in an artist's waiting list, and their claims that an artist's page is theirs. */
import { and, eq, isNull, sql } from 'drizzle-orm';
import type { ClaimBody, WaitlistBody } from '../../../contract/directory.ts';
import { pageAt } from '../../artists/cards.ts';
import { isOwnedBy } from '../../auth/person.ts';
import { isoNow } from '../../base/clock.ts';
import { emailAddress } from '../../base/email-address.ts';
import { HttpError } from '../../base/errors.ts';
import type { Database } from '../../database/connect.ts';
import { artists, profileClaims, unclaimedProfiles, waitlistEntries } from '../../database/schema/artists.ts';
import type { Sender } from '../projects/sending.ts';

/**
 * Adds a visitor to the artist's waiting list. Joining again keeps the place in the list and updates the entry, but
 * only for the entry's owner. Anybody else gets the same response, but nothing changes.
 */
export async function joinWaitingList(
  db: Database,
  slug: string,
  { name, email, neededHours, noticeHours }: WaitlistBody,
  { caller, locale }: Sender,
): Promise<void> {
  const [artist] = await db.select({ id: artists.id }).from(artists).where(pageAt(slug));
  if (!artist) throw new HttpError('PAGE_GONE');
  const wish = { name, locale, neededHours: neededHours ?? null, noticeHours: noticeHours ?? null };
  const address = emailAddress(email);
  // Mails go to the email address that was entered. The entry only belongs to the account if that is the account's own
  // address.
  const userId = caller?.email === address ? caller.id : null;
  await db
    .insert(waitlistEntries)
    .values({ ...wish, artistId: artist.id, email: address, userId })
    .onConflictDoUpdate({
      target: [waitlistEntries.artistId, waitlistEntries.email],
      set: { ...wish, userId },
      setWhere: isOwnedBy(caller, address, waitlistEntries.userId),
    });
}

/** Submits a claim on the page for staff to review. Until then, the page stays unchanged. */
export async function claimPage(
  db: Database,
  slug: string,
  { instagram, email }: ClaimBody,
  { caller, locale }: Sender,
): Promise<void> {
  const [page] = await db
    .select({ artistId: unclaimedProfiles.artistId })
    .from(unclaimedProfiles)
    .where(and(eq(unclaimedProfiles.slug, slug), isNull(unclaimedProfiles.hiddenAt)));
  if (!page) throw new HttpError('PAGE_GONE');
  if (page.artistId) throw new HttpError('PAGE_CLAIMED');
  const account = caller && { userId: caller.id, name: caller.name };
  const address = emailAddress(email);
  await db
    .insert(profileClaims)
    .values({ ...account, instagram, locale, unclaimedSlug: slug, email: address })
    .onConflictDoUpdate({
      target: [profileClaims.unclaimedSlug, profileClaims.email],
      targetWhere: sql`status = 'PENDING'`,
      // Somebody else may have used this email address before its owner, who then takes over the claim.
      set: { ...account, instagram, locale, changedAt: isoNow() },
      setWhere: isOwnedBy(caller, address, profileClaims.userId),
    });
}
