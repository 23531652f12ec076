import { and, eq, gt, ne, sql } from 'drizzle-orm';
import type {
  BooksState,
  ClaimedArtist,
  PublicArtistProfile,
  TourEntry,
  UnclaimedArtist,
} from '../../../contract/directory.ts';
import type { AvailabilityHint, Weekday } from '../../../contract/shared.ts';
import {
  instagramHandle,
  instagramProfileUrl,
  safeExternalUrl,
} from '../../../src/app/domain/contacts/contact-links.ts';
import { joinWithCommas } from '../../../src/app/domain/short-texts.ts';
import { booksStatus } from '../../artists/books.ts';
import { pageAt } from '../../artists/cards.ts';
import { isDesignFree, takesFlash } from '../../artists/designs.ts';
import { nextAvailability } from '../../artists/next-availability.ts';
import { DAY, isoNow, NEVER } from '../../base/clock.ts';
import { HttpError } from '../../base/errors.ts';
import { readWeek } from '../../calendar/working-week.ts';
import { stylesOf } from '../../catalog/values.ts';
import type { Database } from '../../database/connect.ts';
import { artists, artistSettings, flashDesigns, unclaimedProfiles } from '../../database/schema/artists.ts';
import { studioGuests, studioMembers, studios } from '../../database/schema/studios.ts';
import { publicImageUrl } from '../../media/images.ts';
import { belongsTo, isPublicStudio } from '../../workplaces/members.ts';
import { studioElsewhere } from '../../workplaces/workplace.ts';
import { readWindows } from '../artist-settings/work-windows.ts';
import { readPortfolio } from '../artist-work/portfolio.ts';
import { readDesigns } from '../boards/flash.ts';
import { isVisibleUnclaimed } from './unclaimed.ts';

type ArtistRow = typeof artists.$inferSelect;
type SettingsRow = typeof artistSettings.$inferSelect;

export async function artistPage(db: Database, slug: string): Promise<PublicArtistProfile> {
  const [member] = await db
    .select({ artist: artists, settings: artistSettings, studioCity: studioElsewhere })
    .from(artists)
    .innerJoin(artistSettings, eq(artistSettings.artistId, artists.id))
    .where(pageAt(slug));
  return member ? claimedPage(db, member) : unclaimedPage(db, slug);
}

async function unclaimedPage(db: Database, slug: string): Promise<UnclaimedArtist> {
  const [page] = await db
    .select()
    .from(unclaimedProfiles)
    .where(and(eq(unclaimedProfiles.slug, slug), isVisibleUnclaimed));
  if (!page) throw new HttpError('NOT_FOUND');
  return { ...page, claimed: false, styles: stylesOf(page.styleSlugs), where: page.whereText, tour: [] };
}

async function claimedPage(
  db: Database,
  { artist, settings, studioCity }: { artist: ArtistRow; settings: SettingsRow; studioCity: string | null },
): Promise<ClaimedArtist> {
  const { id, slug, displayName, city, studioName, bio, lookingForText } = artist;
  const [studio, portfolio, designs, week, stays, availability] = await Promise.all([
    studioOf(db, artist),
    readPortfolio(db, id),
    settings.acceptsFlash ? readDesigns(db, and(eq(flashDesigns.artistId, id), isDesignFree)) : [],
    readWeek(db, artist.userId),
    staysOf(db, artist),
    nextAvailability(db, [id]),
  ]);
  const next = availability.get(id)?.hint ?? null;
  const weekdays = week.map(({ weekday }) => weekday);
  const base = studioName ? { name: studioName, city: studioCity } : studio;
  return {
    claimed: true,
    id,
    slug,
    displayName,
    city,
    studioName: joinWithCommas(studioName, studioCity) || null,
    studio,
    bio,
    lookingForText,
    portfolio,
    next,
    booksStatus: booksStatus(settings),
    styles: stylesOf([...artist.styleSlugs, ...artist.secondaryStyleSlugs]),
    photoUrl: publicImageUrl(artist.logoUrl),
    coverUrls: artist.coverUrl ? [publicImageUrl(artist.coverUrl)] : [],
    books: booksOf(settings, next, stays),
    socials: socialsOf(artist),
    publicEmail: artist.showPublicEmail ? artist.publicEmail : null,
    flashAvailable: designs,
    flashRequestable: takesFlash(settings),
    acceptsCustom: settings.acceptsCustom,
    tour: [...baseOf(base?.city ?? city, base?.name ?? null, weekdays), ...stays],
  };
}

/** If the first free date is later than this, the artist's calendar counts as full until then. */
const FULL = 30 * DAY;

function booksOf(settings: SettingsRow, next: AvailabilityHint | null, stays: TourEntry[]): BooksState {
  const status = booksStatus(settings);
  const firstSlot = next?.kind === 'FIRST_SLOT' ? next.startsAt : null;
  const opening = settings.nextOpeningAt;
  return {
    status,
    until: status === 'OPEN' ? settings.booksUntil : null,
    agendaFullUntil: firstSlot && firstSlot > isoNow(FULL) ? firstSlot : null,
    nextOpeningAt: status === 'SOON' ? opening : null,
    nextOpeningMonthOnly: false,
    guestOnly: status === 'CLOSED' && stays.some(({ kind }) => kind === 'GUEST_SPOT'),
  };
}

/** The artist's studio, if it has a public page. Guest stays don't count. */
async function studioOf(
  db: Database,
  { userId, studioId, citySlug }: ArtistRow,
): Promise<ClaimedArtist['studio']> {
  const isElsewhere = sql`${studios.citySlug} IS DISTINCT FROM ${citySlug}`;
  const city = sql<string | null>`CASE WHEN ${isElsewhere} THEN ${studios.city} END`;
  const [studio] = await db
    .select({ name: studios.name, slug: studios.slug, city })
    .from(studioMembers)
    .innerJoin(studios, eq(studios.id, studioMembers.studioId))
    .where(and(belongsTo(userId), ne(studioMembers.role, 'GUEST'), isPublicStudio))
    .orderBy(sql`${studios.id} IS DISTINCT FROM ${studioId}`, isElsewhere, studioMembers.joinedAt, studios.id)
    .limit(1);
  return studio ?? null;
}

function baseOf(city: string | null, venue: string | null, weekdays: Weekday[]): TourEntry[] {
  const title = venue ?? city;
  if (!title) return [];
  const nowhereElse = { eventSlug: null, startsAt: null, endsAt: null };
  return [{ kind: 'BASE', city, venue, title, ...nowhereElse, weekdays }];
}

/** Guest spots and conventions that aren't over. A stay that both the studio and the artist entered is listed once. */
async function staysOf(db: Database, artist: ArtistRow): Promise<TourEntry[]> {
  const own = await readWindows(db, artist.id);
  const entered = await db
    .select({
      city: studios.city,
      venue: studios.name,
      title: studios.name,
      startsAt: studioGuests.startsAt,
      endsAt: studioGuests.endsAt,
    })
    .from(studioGuests)
    .innerJoin(studioMembers, eq(studioMembers.id, studioGuests.memberId))
    .innerJoin(studios, eq(studios.id, studioGuests.studioId))
    .where(and(belongsTo(artist.userId), gt(studioGuests.endsAt, sql`now()`), isPublicStudio));
  const isNew = (stay: (typeof entered)[number]) =>
    !own.some(
      ({ startsAt, endsAt }) => startsAt && endsAt && startsAt < stay.endsAt && stay.startsAt < endsAt,
    );
  return [...own, ...entered.filter(isNew).map((stay) => ({ ...stay, kind: 'GUEST_SPOT' as const }))]
    .sort((one, other) => (one.startsAt ?? NEVER).localeCompare(other.startsAt ?? NEVER))
    .map((stay) => ({ ...stay, eventSlug: null }));
}

/** Labels the Instagram link with its handle, and the website with its URL. */
function socialsOf({ instagram, website }: ArtistRow): ClaimedArtist['socials'] {
  return [
    { url: instagramProfileUrl(instagram), label: instagramHandle(instagram) },
    { url: safeExternalUrl(website), label: website ?? '' },
  ].filter(({ url }) => url !== '');
}
