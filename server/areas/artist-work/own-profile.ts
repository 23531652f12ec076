import { and, eq, isNotNull, isNull, ne, sql, type SQL } from 'drizzle-orm';
import type {
  ArtistProfile,
  ArtistProfilePatch,
  ProfileMissingField,
} from '../../../contract/artist-work.ts';
import { BIO_MAX, LANGUAGES_MAX, MAX_PAGE_STYLES } from '../../../contract/limits.ts';
import type { StudioRole } from '../../../contract/studios.ts';
import { instagramFromInput } from '../../../src/app/domain/contacts/instagram.ts';
import { slugify } from '../../../src/app/domain/slug.ts';
import { BOOKS, booksStatus } from '../../artists/books.ts';
import { cityColumns, searchText } from '../../artists/derived-columns.ts';
import { isDesignFree } from '../../artists/designs.ts';
import { nextAvailability } from '../../artists/next-availability.ts';
import type { Person } from '../../auth/person.ts';
import { changedList } from '../../base/changes.ts';
import { isoNow } from '../../base/clock.ts';
import { emailAddress } from '../../base/email-address.ts';
import { HttpError } from '../../base/errors.ts';
import { distinct, knownStyle, stylesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import {
  artists,
  artistSettings,
  flashDesigns,
  pageSlugs,
  portfolioItems,
  unclaimedProfiles,
} from '../../database/schema/artists.ts';
import { studioMembers, studios } from '../../database/schema/studios.ts';
import { acceptImage, publicImageUrl } from '../../media/images.ts';
import { relocateHome } from '../../submissions/appointments/relocations.ts';
import { changeWorkplaces } from '../../submissions/appointments/workplace-changes.ts';
import type { Owner } from '../../submissions/locked-submission.ts';
import { belongsTo } from '../../workplaces/members.ts';
import { takeSlug } from './new-artist.ts';

type ArtistRow = typeof artists.$inferSelect;

const CONTACTS = ['instagram', 'publicEmail', 'showPublicEmail', 'website'];

export async function readProfile(
  db: Database,
  id: string,
  { studios, webOrigin }: { studios: Person['studios']; webOrigin: string },
): Promise<ArtistProfile> {
  const [{ page, books }] = await db
    .select({ page: artists, books: BOOKS })
    .from(artists)
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(eq(artists.id, id));
  const portfolioCount = await db.$count(portfolioItems, eq(portfolioItems.artistId, id));
  return {
    ...page,
    publicUrl: `${webOrigin}/artisti/${page.slug}`,
    missing: missingOf(page, portfolioCount),
    logoUrl: publicImageUrl(page.logoUrl),
    coverUrl: publicImageUrl(page.coverUrl),
    socials: page,
    stylesMain: stylesOf(page.styleSlugs),
    stylesSecondary: stylesOf(page.secondaryStyleSlugs),
    books: { status: booksStatus(books), nextOpeningAt: books.nextOpeningAt },
    next: (await nextAvailability(db, [id])).get(id)?.hint ?? null,
    portfolioCount,
    flashAvailable: await db.$count(flashDesigns, and(eq(flashDesigns.artistId, id), isDesignFree)),
    studios: [...studios],
    wizardStep: wizardStepOf(page),
  };
}

/**
 * Returns the fields that would improve the page but are still empty. Only the city and a style are required
 * for publishing.
 */
function missingOf(page: ArtistRow, photos: number): ProfileMissingField[] {
  const there: Record<ProfileMissingField, unknown> = {
    COVER: page.coverUrl,
    PHOTO: page.logoUrl,
    CITY: page.city,
    STYLES: page.styleSlugs.length,
    PORTFOLIO: photos,
    BIO: page.bio,
  };
  return (Object.keys(there) as ProfileMissingField[]).filter((field) => !there[field]);
}

/** The first onboarding step without an answer, or null once the onboarding is complete. */
function wizardStepOf({ onboarded, workMode, city, styleSlugs, contactsSeen }: ArtistRow): number | null {
  if (onboarded) return null;
  const answered = [workMode, city, styleSlugs.length, contactsSeen];
  return answered.findIndex((answer) => !answer) + 1 || answered.length + 1;
}

export async function changeProfile(
  db: Database,
  { id, userId }: Owner,
  { logoUrl, coverUrl, ...patch }: ArtistProfilePatch,
): Promise<void> {
  const images = {
    ...(logoUrl !== undefined && { logoUrl: await acceptImage(db, logoUrl) }),
    ...(coverUrl !== undefined && { coverUrl: await acceptImage(db, coverUrl) }),
  };
  const mine = eq(artists.id, id);
  await changeWorkplaces(db, { userId }, async (tx) => {
    const [before] = await tx.select().from(artists).where(mine).for('update');
    const after = { ...changed(before, patch), ...images };
    const isRenamed = after.studioName !== before.studioName;
    if (isRenamed) after.studioId = await ownStudioCalled(tx, after);
    if (patch.published && !(after.city && after.styleSlugs.length)) throw new HttpError('PAGE_INCOMPLETE');
    after.slug = await slugFor(tx, before, after.displayName);
    await tx.update(artists).set(after).where(mine);
    if (after.slug !== before.slug) await tx.delete(pageSlugs).where(eq(pageSlugs.slug, before.slug));
    // If the page now names one of the artist's own studios, existing appointments stay where they were
    // agreed.
    const isElsewhere = !after.studioId && (isRenamed || after.city !== before.city);
    if (isElsewhere)
      await relocateHome(tx, before.userId, { studioName: after.studioName, city: after.city });
  });
}

/** Finds the artist's studio that the page names. Ignores studios where the artist is only a guest. */
async function ownStudioCalled(
  tx: Database,
  { userId, studioName, citySlug }: Pick<ArtistRow, 'userId' | 'studioName' | 'citySlug'>,
): Promise<string | null> {
  if (!studioName) return null;
  const [own] = await tx
    .select({ id: studios.id })
    .from(studioMembers)
    .innerJoin(studios, eq(studios.id, studioMembers.studioId))
    .where(and(belongsTo(userId), ne(studioMembers.role, 'GUEST'), eq(studios.name, studioName)))
    .orderBy(sql`${studios.citySlug} IS DISTINCT FROM ${citySlug}`, studioMembers.joinedAt)
    .limit(1);
  return own?.id ?? null;
}

/**
 * Links an artist's page to the studio that they have joined, if the page already names it. A guest's page is
 * never linked, so a member who becomes a guest loses the link.
 */
export async function joinNamedStudio(
  tx: Database,
  userId: string,
  { id, name, role }: Pick<typeof studios.$inferSelect, 'id' | 'name'> & { role: StudioRole },
): Promise<void> {
  const isGuest = role === 'GUEST';
  const where = isGuest
    ? eq(artists.studioId, id)
    : and(eq(artists.studioName, name), isNull(artists.studioId));
  await tx
    .update(artists)
    .set({ studioId: isGuest ? null : id })
    .where(and(eq(artists.userId, userId), where));
}

/** Updates the studio's name on its artists' pages. `null` removes it, for an artist who has left. */
export async function renameStudioOnPages(
  tx: Database,
  where: SQL | undefined,
  to: string | null,
): Promise<void> {
  const pages = await tx
    .select()
    .from(artists)
    .where(and(isNotNull(artists.studioId), where))
    .for('update');
  for (const page of pages) {
    const { studioName, searchText } = changed(page, { studioName: to });
    const after = { studioName, searchText, ...(to === null && { studioId: null }) };
    await tx.update(artists).set(after).where(eq(artists.id, page.id));
    await relocateHome(tx, page.userId, { studioName, city: page.city, from: page.studioName });
  }
}

function changed(
  before: ArtistRow,
  { from, ...patch }: Omit<ArtistProfilePatch, 'logoUrl' | 'coverUrl'>,
): ArtistRow {
  const list = (field: 'languages' | 'styleSlugs' | 'secondaryStyleSlugs', max: number) =>
    changedList(before[field], patch[field] ?? before[field], from?.[field], max);
  const after = {
    ...before,
    ...patch,
    languages: list('languages', LANGUAGES_MAX),
    styleSlugs: list('styleSlugs', MAX_PAGE_STYLES),
    secondaryStyleSlugs: list('secondaryStyleSlugs', MAX_PAGE_STYLES),
  };
  if ((after.bio?.length ?? 0) > Math.max(BIO_MAX, before.bio?.length ?? 0)) throw new HttpError('INVALID');
  const place = cityColumns(after.city);
  const styleSlugs = distinct(after.styleSlugs.map(knownStyle));
  const publicEmail = after.publicEmail ? emailAddress(after.publicEmail) : null;
  return {
    ...after,
    ...place,
    studioName: after.studioName || null,
    bio: after.bio || null,
    lookingForText: after.lookingForText || null,
    instagram: instagramFromInput(after.instagram ?? '') || null,
    website: after.website || null,
    publicEmail,
    showPublicEmail: after.showPublicEmail && publicEmail !== null,
    contactsSeen: before.contactsSeen || CONTACTS.some((contact) => contact in patch),
    styleSlugs,
    secondaryStyleSlugs: distinct(after.secondaryStyleSlugs.map(knownStyle)).filter(
      (slug) => !styleSlugs.includes(slug),
    ),
    firstPublishedAt: before.firstPublishedAt ?? (after.published ? isoNow() : null),
    searchText: searchText(place.city, after.displayName, after.studioName),
  };
}

/** The slug follows the name until the page is first published. After that, somebody may have saved the URL. */
async function slugFor(tx: Database, page: ArtistRow, name: string): Promise<string> {
  if (page.firstPublishedAt || slugify(name) === slugify(page.displayName)) return page.slug;
  const isClaimed = await tx.$count(unclaimedProfiles, eq(unclaimedProfiles.artistId, page.id));
  return isClaimed ? page.slug : takeSlug(tx, name);
}
