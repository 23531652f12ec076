/** Headings and search engine metadata of the directory. */
import type { DirectoryArtist } from '../../../../contract/directory.ts';
import { WEB_ORIGIN } from '../../core/device/platform.ts';
import { breadcrumbJsonLd, SCHEMA, type SeoMeta } from '../../core/navigation/seo.ts';
import { formatInCity } from '../../domain/catalog/in-city.ts';
import { translate } from '../../domain/translate.ts';
import { type FacetResolution, facetPath } from './filters.ts';

/** Maximum number of artists in the structured data. Search engines find the others on the page itself. */
const MAX_LISTED = 20;

/** Returns null unless the page is about one style or city. */
export function facetHeading(facet: FacetResolution): string | null {
  switch (facet.kind) {
    case 'style':
      return translate('Tatuatori in stile {style}', { style: facet.name });
    case 'city':
      return translate('Tatuatori {inCity}', { inCity: formatInCity(facet.city.name) });
    default:
      return null;
  }
}

export function facetIntro(facet: FacetResolution): string | null {
  switch (facet.kind) {
    case 'style':
      return translate(
        'Ordinati per quando puoi sederti: chi ha i books aperti, chi riapre presto, chi passa vicino a te con un guest spot.',
      );
    case 'city':
      return translate(
        'I tatuatori con lo studio {inCity}, ordinati per quando puoi sederti: books aperti e prossime date già prenotabili.',
        { inCity: formatInCity(facet.city.name) },
      );
    default:
      return null;
  }
}

/** `isEmpty` means that the list has loaded and contains no artists. */
export function directorySeoMeta(
  facet: FacetResolution,
  rows: readonly DirectoryArtist[],
  isEmpty = false,
): SeoMeta {
  const path = facetPath(facet);
  const ownHeading = facetHeading(facet);
  const heading = ownHeading ?? translate('Tatuatori');
  const members = rows.filter(({ claimed }) => claimed);
  const hasNobodyToBook = isEmpty || (rows.length > 0 && members.length === 0);
  const noIndex = facet.kind === 'unknown' || (ownHeading !== null && hasNobodyToBook);
  return {
    title: `${translate('{heading} · books aperti e prossime date', { heading })} | Vellora`,
    description: description(facet),
    path,
    ...(noIndex && { noIndex }),
    jsonLd: [
      breadcrumbJsonLd([
        { name: translate('Home'), path: '/' },
        { name: translate('Tatuatori'), path: '/artisti' },
        ...(ownHeading ? [{ name: ownHeading, path }] : []),
      ]),
      {
        '@context': SCHEMA,
        '@type': 'ItemList',
        name: heading,
        itemListElement: members.slice(0, MAX_LISTED).map(({ slug, displayName }, index) => ({
          '@type': 'ListItem',
          position: index + 1,
          url: `${WEB_ORIGIN}/artisti/${slug}`,
          name: displayName,
        })),
      },
    ],
  };
}

function description(facet: FacetResolution): string {
  const brand = 'Vellora';
  switch (facet.kind) {
    case 'style':
      return translate(
        'Tatuatori in stile {style} su {brand}, ordinati per quando puoi sederti: books aperti, prossime date e guest spot.',
        { style: facet.name, brand },
      );
    case 'city':
      return translate(
        'Tatuatori {inCity} su {brand}, ordinati per quando puoi sederti: books aperti e prossime date.',
        { inCity: formatInCity(facet.city.name), brand },
      );
    default:
      return translate(
        'Tutti i tatuatori su {brand}, ordinati per quando puoi sederti, non per popolarità: books aperti, guest spot e prossime date.',
        { brand },
      );
  }
}
