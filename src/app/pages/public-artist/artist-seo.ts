/** Metadata of an artist's page for search engines and link previews. */
import type {
  ClaimedArtist,
  PublicArtistProfile,
  TourEntry,
  UnclaimedArtist,
} from '../../../../contract/directory.ts';
import { WEB_ORIGIN } from '../../core/device/platform.ts';
import { breadcrumbJsonLd, type JsonLd, SCHEMA, type SeoMeta } from '../../core/navigation/seo.ts';
import { formatAvailabilityHint } from '../../domain/artists/availability.ts';
import { booksSentence } from '../../domain/artists/books.ts';
import { findCity } from '../../domain/catalog/cities.ts';
import { formatInCity } from '../../domain/catalog/in-city.ts';
import { localizeStyles } from '../../domain/catalog/style-names.ts';
import { absoluteUrl } from '../../domain/contacts/web-link.ts';
import { DEFAULT_TIME_ZONE } from '../../domain/dates/day-keys.ts';
import { linkPreviewImage } from '../../domain/pictures/link-preview-image.ts';
import { sentence } from '../../domain/short-texts.ts';
import { translate } from '../../domain/translate.ts';

export function artistSeoMeta(profile: PublicArtistProfile, zone = DEFAULT_TIME_ZONE): SeoMeta {
  const path = `/artisti/${profile.slug}`;
  return profile.claimed ? claimedMeta(profile, path, zone) : unclaimedMeta(profile, path);
}

function unclaimedMeta(profile: UnclaimedArtist, path: string): SeoMeta {
  const { displayName: name, where } = profile;
  const who = [name, ...styleNames(profile)].join(', ');
  const note = translate(
    'Qui ci sono solo informazioni pubbliche: non conosciamo la sua disponibilità né i suoi prezzi.',
  );
  return {
    title: `${translate('{name} · profilo non rivendicato', { name })} | Vellora`,
    description: `${who} (${where}). ${note}`,
    path,
    noIndex: true,
  };
}

function claimedMeta(profile: ClaimedArtist, path: string, zone: string): SeoMeta {
  const { displayName, city, books, next, tour } = profile;
  const inCity = city ? formatInCity(city) : '';
  const who = [displayName, ...styleNames(profile)].join(', ');
  const image = absoluteUrl(linkPreviewImage(profile.photoUrl ?? profile.coverUrls.at(0)), WEB_ORIGIN);
  const crumbs = breadcrumbJsonLd([
    { name: translate('Home'), path: '/' },
    { name: translate('Tatuatori'), path: '/artisti' },
    { name: displayName, path },
  ]);
  return {
    title: `${claimedTitle(profile, inCity)} | Vellora`,
    description: [
      `${[who, inCity].filter(Boolean).join(' ')}.`,
      sentence(booksSentence(books, zone)),
      sentence(formatAvailabilityHint(next, zone)),
      translate('Manda il tuo progetto su {brand}.', { brand: 'Vellora' }),
    ]
      .filter(Boolean)
      .join(' '),
    path,
    type: 'profile',
    ...(image && { image }),
    jsonLd: [crumbs, personJsonLd(profile, path, image), ...tour.filter(isDated).map(eventJsonLd(profile))],
  };
}

function claimedTitle(profile: ClaimedArtist, inCity: string): string {
  const { displayName: name } = profile;
  const styles = styleNames(profile).join(', ');
  if (styles && inCity) return translate('{name} · tatuaggi {inCity}: {styles}', { name, styles, inCity });
  if (styles) return translate('{name} · tatuaggi: {styles}', { name, styles });
  if (inCity) return translate('{name} · tatuatore {inCity}', { name, inCity });
  return translate('{name} · tatuatore', { name });
}

function styleNames({ styles }: PublicArtistProfile): string[] {
  return localizeStyles(styles).map(({ name }) => name);
}

function personJsonLd(profile: ClaimedArtist, path: string, image?: string): JsonLd {
  const { displayName, bio, city, studio, socials } = profile;
  return {
    '@context': SCHEMA,
    '@type': 'Person',
    name: displayName,
    jobTitle: translate('Tatuatore'),
    url: WEB_ORIGIN + path,
    ...(image && { image }),
    ...(bio && { description: bio }),
    knowsAbout: styleNames(profile),
    ...(city && { address: addressIn(city) }),
    ...(studio && {
      worksFor: { '@type': 'TattooParlor', name: studio.name, url: `${WEB_ORIGIN}/studi/${studio.slug}` },
    }),
    ...(socials.length && { sameAs: socials.map(({ url }) => url) }),
  };
}

const isDated = ({ kind, startsAt }: TourEntry) => kind !== 'BASE' && startsAt !== null;

const eventJsonLd =
  ({ displayName, city: home }: ClaimedArtist) =>
  ({ title, venue, city, startsAt, endsAt }: TourEntry): JsonLd => ({
    '@context': SCHEMA,
    '@type': 'Event',
    name: `${displayName} · ${title}`,
    startDate: startsAt,
    endDate: endsAt ?? startsAt,
    eventStatus: `${SCHEMA}/EventScheduled`,
    eventAttendanceMode: `${SCHEMA}/OfflineEventAttendanceMode`,
    location: {
      '@type': 'Place',
      name: venue || title || city || home,
      address: addressIn(city ?? home),
    },
    performer: { '@type': 'Person', name: displayName },
  });

const addressIn = (city: string | null) => ({
  '@type': 'PostalAddress',
  addressLocality: city,
  addressCountry: findCity(city)?.country,
});
