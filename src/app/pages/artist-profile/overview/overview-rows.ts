import type { ArtistProfile } from '../../../../../contract/artist-work.ts';
import { translate } from '../../../domain/translate.ts';

/** Numbers shown in the overview rows. Null while unknown. */
export interface ProfileOverviewCounts {
  /** Open wanted posts. */
  readonly wanted: number | null;
  readonly waitlist: number | null;
}

interface ProfileOverviewRow {
  readonly label: string;
  readonly value: string;
  readonly path: string;
  readonly query?: Readonly<Record<string, string>>;
  /** The link leads to another section of the app, so Back doesn't return here. */
  readonly jump?: boolean;
}

/** Returns links to the artist's other pages, each with a short summary. */
export function profileOverviewRows(
  profile: ArtistProfile,
  { wanted, waitlist }: ProfileOverviewCounts,
): ProfileOverviewRow[] {
  const { portfolioCount, flashAvailable } = profile;
  const work = { path: '/artista/lavori', jump: true };
  return [
    {
      ...work,
      label: translate('Portfolio'),
      value: translate('{n} foto', { n: portfolioCount }),
      query: { vista: 'portfolio' },
    },
    {
      ...work,
      label: translate('Flash'),
      value: counted(flashAvailable, {
        none: translate('nessuno disponibile'),
        one: translate('1 disponibile'),
        many: translate('{n} disponibili', { n: flashAvailable }),
      }),
      query: { vista: 'flash' },
    },
    {
      label: translate('I miei Wanted'),
      value: counted(wanted, {
        none: translate('nessuno aperto'),
        one: translate('1 aperto'),
        many: translate('{n} aperti', { n: wanted ?? 0 }),
      }),
      path: '/artista/wanted',
    },
    {
      label: translate('Lista d’attesa'),
      value: counted(waitlist, {
        none: translate('nessuno in attesa'),
        one: translate('1 persona'),
        many: translate('{n} persone', { n: waitlist ?? 0 }),
      }),
      path: '/artista/lista-attesa',
    },
    { label: translate('Impostazioni'), value: '', path: '/artista/impostazioni' },
    { label: translate('Studio'), ...studioTarget(profile.studios) },
  ];
}

function counted(count: number | null, texts: { none: string; one: string; many: string }): string {
  if (count === null) return '';
  if (count === 0) return texts.none;
  return count === 1 ? texts.one : texts.many;
}

function studioTarget(studios: ArtistProfile['studios']) {
  switch (studios.length) {
    case 0:
      return { value: translate('Crea uno studio'), path: '/studio/nuovo' };
    case 1:
      return { value: studios[0].name, path: `/studio/${studios[0].id}`, jump: true };
    default:
      return { value: translate('{n} studi', { n: studios.length }), path: '/studio', jump: true };
  }
}
