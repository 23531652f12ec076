/** Metadata of a studio's page for search engines and link previews. */
import type { PublicStudio } from '../../../../contract/directory.ts';
import type { HoursRule } from '../../../../contract/shared.ts';
import { WEB_ORIGIN } from '../../core/device/platform.ts';
import { breadcrumbJsonLd, type JsonLd, SCHEMA, type SeoMeta } from '../../core/navigation/seo.ts';
import { findCity } from '../../domain/catalog/cities.ts';
import { absoluteUrl } from '../../domain/contacts/web-link.ts';
import { DAY_MIN } from '../../domain/dates/day-keys.ts';
import { formatMinutes } from '../../domain/dates/times.ts';
import { groupBy } from '../../domain/group-by.ts';
import { linkPreviewImage } from '../../domain/pictures/link-preview-image.ts';
import { translate } from '../../domain/translate.ts';
import { membersWithArtistPage, studioContacts, studioMetaLine, studioPhotoUrls } from './studio-view.ts';

/** A text of up to this length is too short for a description. */
const TELLING = 40;
const MAX_DESCRIPTION = 300;

export function studioSeoMeta(studio: PublicStudio): SeoMeta {
  const { name, city, slug } = studio;
  const path = `/studi/${slug}`;
  const bio = studio.bio?.trim() ?? '';
  const image = absoluteUrl(linkPreviewImage(studio.coverUrl ?? studio.logoUrl), WEB_ORIGIN);
  const facts = { name, city, meta: studioMetaLine(studio) };
  return {
    title: `${translate('{name} — studio di tatuaggi a {city}', { name, city })} | Vellora`,
    description:
      bio.length > TELLING
        ? bio.slice(0, MAX_DESCRIPTION)
        : translate(
            '{name}, studio di tatuaggi a {city}. {meta}. Scegli un artista o manda la tua richiesta allo studio.',
            facts,
          ),
    path,
    type: 'profile',
    ...(image && { image }),
    jsonLd: [
      tattooParlorJsonLd(studio),
      breadcrumbJsonLd([
        { name: translate('Home'), path: '/' },
        { name: translate('Artisti'), path: '/artisti' },
        { name, path },
      ]),
    ],
  };
}

/** `path` is the path of the requested page. */
export function missingStudioMeta(path: string): SeoMeta {
  return {
    title: `${translate('Studio non trovato')} — Vellora`,
    description: translate('Questo studio non è su Vellora, o non ha ancora pubblicato la sua pagina.'),
    path,
    noIndex: true,
  };
}

export function tattooParlorJsonLd(studio: PublicStudio, origin = WEB_ORIGIN): JsonLd {
  const { name, slug, address, city } = studio;
  const logo = absoluteUrl(studio.logoUrl, origin);
  const photos = [studio.coverUrl, ...studioPhotoUrls(studio)].flatMap(
    (url) => absoluteUrl(url, origin) ?? [],
  );
  const images = [...new Set(photos.length ? photos : logo ? [logo] : [])];
  const bio = studio.bio?.trim();
  const phone = studio.phone?.trim();
  const email = studio.publicEmail?.trim();
  const elsewhere = studioContacts(studio).filter(({ external }) => external);
  const hours = openingHoursSpecs(studio.hours);
  return {
    '@context': SCHEMA,
    '@type': 'TattooParlor',
    name,
    url: `${origin}/studi/${slug}`,
    ...(images.length && { image: images.length === 1 ? images[0] : images }),
    ...(logo && { logo }),
    ...(bio && { description: bio }),
    address: {
      '@type': 'PostalAddress',
      ...(address && { streetAddress: address }),
      addressLocality: city,
      addressCountry: findCity(city)?.country,
    },
    ...(phone && { telephone: phone }),
    ...(email && { email }),
    ...(elsewhere.length && { sameAs: elsewhere.map(({ href }) => href) }),
    ...(hours.length && { openingHoursSpecification: hours }),
    employee: membersWithArtistPage(studio.team).map((member) => ({
      '@type': 'Person',
      name: member.name,
      url: `${origin}/artisti/${member.artistSlug}`,
    })),
  };
}

const DAYS = ['Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday', 'Sunday'];

/** Groups days with the same hours into one entry. */
export function openingHoursSpecs(rules: readonly HoursRule[]): { dayOfWeek: string[] }[] {
  const open = rules
    .filter(({ startMin, endMin }) => endMin > startMin)
    .sort((one, other) => one.weekday - other.weekday);
  const specs = groupBy(open, ({ startMin, endMin }) => `${startMin}-${endMin}`);
  return [...specs.values()].map((days) => ({
    '@type': 'OpeningHoursSpecification',
    dayOfWeek: days.map(({ weekday }) => DAYS[weekday - 1]),
    opens: formatMinutes(days[0].startMin),
    closes: days[0].endMin >= DAY_MIN ? '23:59' : formatMinutes(days[0].endMin),
  }));
}
