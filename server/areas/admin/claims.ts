/** Claims by artists on the unclaimed pages about them. */
import { and, asc, eq, isNotNull, or, sql } from 'drizzle-orm';
import type { ClaimStatus, ProfileClaim } from '../../../contract/admin.ts';
import { MAX_PAGE_STYLES } from '../../../contract/limits.ts';
import { GIVEN_TO_ANOTHER } from '../../../src/app/domain/claim-note.ts';
import { isoNow } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { artists, pageSlugs, profileClaims, unclaimedProfiles } from '../../database/schema/artists.ts';
import { enqueueMail } from '../../outbox/enqueue.ts';
import { createArtist } from '../artist-work/new-artist.ts';
import { issueLink } from '../sign-in/links.ts';
import { revokeUnverifiedAccess } from '../sign-in/pre-hijacking.ts';

type Page = typeof unclaimedProfiles.$inferSelect;

/** Artists who have ever published a page, or received one by a claim, can't get a second one. */
const hasPage = or(
  isNotNull(artists.firstPublishedAt),
  sql`EXISTS (SELECT FROM ${unclaimedProfiles} AS given WHERE given.artist_id = ${artists.id})`,
);

export async function listClaims(db: Database, status?: ClaimStatus): Promise<ProfileClaim[]> {
  const rows = await db
    .select({ claim: profileClaims, page: unclaimedProfiles, artistSlug: artists.slug })
    .from(profileClaims)
    .innerJoin(unclaimedProfiles, eq(unclaimedProfiles.slug, profileClaims.unclaimedSlug))
    .leftJoin(users, eq(users.email, profileClaims.email))
    .leftJoin(artists, and(eq(artists.userId, users.id), hasPage))
    .where(status && eq(profileClaims.status, status))
    .orderBy(asc(profileClaims.createdAt), asc(profileClaims.id));
  return rows.map(({ claim, page, artistSlug }) => ({ ...claim, artistSlug, unclaimed: page }));
}

/**
 * Moves the page to the account with the claimant's email address. The public page stays unchanged until its new owner
 * publishes.
 */
export async function approveClaim(db: Database, id: string): Promise<void> {
  await db.transaction(async (tx) => {
    // Locks the page, so that only one of two concurrent claims succeeds.
    const [found] = await tx
      .select({ page: unclaimedProfiles })
      .from(profileClaims)
      .innerJoin(unclaimedProfiles, eq(unclaimedProfiles.slug, profileClaims.unclaimedSlug))
      .where(eq(profileClaims.id, id))
      .for('update', { of: unclaimedProfiles });
    if (!found) throw new HttpError('NOT_FOUND');
    const { page } = found;
    if (page.artistId) throw new HttpError('CLAIM_REVIEWED');
    if (page.hiddenAt) throw new HttpError('PAGE_REMOVED');
    const { email, name, locale } = await review(tx, id, { status: 'APPROVED' });

    const owner = await accountWith(tx, email, name ?? page.displayName);
    const artistId = await giveAddress(tx, owner.id, page);
    await tx.update(unclaimedProfiles).set({ artistId }).where(eq(unclaimedProfiles.slug, page.slug));
    await tx
      .update(profileClaims)
      .set({ status: 'REJECTED', reviewedAt: isoNow(), reviewNote: GIVEN_TO_ANOTHER })
      .where(and(eq(profileClaims.unclaimedSlug, page.slug), eq(profileClaims.status, 'PENDING')));

    const token = await issueLink(tx, { kind: 'CLAIM', userId: owner.id });
    const to = { email, locale: owner.locale ?? locale };
    await enqueueMail(tx, { template: 'claim-approved', to, data: { token, page: page.displayName } });
  });
}

export async function rejectClaim(db: Database, id: string, reason: string | null): Promise<void> {
  await db.transaction(async (tx) => {
    const {
      email,
      locale,
      unclaimedSlug: slug,
    } = await review(tx, id, { status: 'REJECTED', reviewNote: reason });
    const [page] = await tx.select().from(unclaimedProfiles).where(eq(unclaimedProfiles.slug, slug));
    const [account] = await tx.select({ locale: users.locale }).from(users).where(eq(users.email, email));
    const to = { email, locale: account?.locale ?? locale };
    const data = { slug: page.hiddenAt ? null : slug, page: page.displayName, reason };
    await enqueueMail(tx, { template: 'claim-rejected', to, data });
  });
}

/** Stores the decision on a pending claim. Throws if it has already been reviewed. */
async function review(
  tx: Database,
  id: string,
  decision: Pick<typeof profileClaims.$inferInsert, 'status' | 'reviewNote'>,
) {
  const [claim] = await tx
    .update(profileClaims)
    .set({ ...decision, reviewedAt: isoNow() })
    .where(and(eq(profileClaims.id, id), eq(profileClaims.status, 'PENDING')))
    .returning();
  if (claim) return claim;
  const isThere = await tx.$count(profileClaims, eq(profileClaims.id, id));
  throw new HttpError(isThere ? 'CLAIM_REVIEWED' : 'NOT_FOUND');
}

/**
 * Finds or creates the account with this email address. Unless the address was already verified, only the mailed link
 * opens the account.
 */
async function accountWith(tx: Database, email: string, name: string): Promise<typeof users.$inferSelect> {
  const [created] = await tx
    .insert(users)
    .values({ email, name })
    .onConflictDoNothing({ target: users.email })
    .returning();
  if (created) return created;
  const [owner] = await tx.select().from(users).where(eq(users.email, email)).for('update');
  await revokeUnverifiedAccess(tx, owner.id);
  return owner;
}

/** Gives the page's slug to the account's artist profile, which is created if needed. Returns the artist's id. */
async function giveAddress(tx: Database, userId: string, page: Page): Promise<string> {
  const { slug, displayName, city, instagram, styleSlugs } = page;
  const [own] = await tx
    .select({ id: artists.id, slug: artists.slug, hasPage: sql<boolean>`${hasPage}` })
    .from(artists)
    .where(eq(artists.userId, userId));
  if (own?.hasPage) throw new HttpError('ALREADY_ARTIST');
  if (own) {
    await tx.update(artists).set({ slug }).where(eq(artists.id, own.id));
    await tx.delete(pageSlugs).where(eq(pageSlugs.slug, own.slug));
    return own.id;
  }
  const artistId = await createArtist(tx, userId, { displayName, city, slug });
  const [main, others] = [styleSlugs.slice(0, MAX_PAGE_STYLES), styleSlugs.slice(MAX_PAGE_STYLES)];
  await tx
    .update(artists)
    .set({ instagram, styleSlugs: main, secondaryStyleSlugs: others })
    .where(eq(artists.id, artistId));
  return artistId;
}
