import type { StudioPermissions } from '../../../../contract/studios.ts';
import { msg, translate } from '../../domain/translate.ts';
import { gateAllows } from './access-rules.ts';
import type { Shell, StudioGate } from './route-data.ts';

/** A row of the tables below. */
interface NavItem {
  /** Italian source text. Routes use it to refer to their tab. */
  readonly label: string;
  readonly link: string;
  /** Screens on which the rail highlights this entry. */
  readonly screens: readonly string[];
  readonly gate?: StudioGate;
}

/** A translated entry, ready to render. */
export interface NavEntry {
  readonly label: string;
  readonly link: string;
  readonly active: boolean;
  readonly query?: Readonly<Record<string, string>>;
}

export interface NavGroup {
  readonly caption?: string;
  readonly items: readonly NavEntry[];
}

export interface NavModel {
  readonly tabs: readonly NavEntry[];
  readonly groups: readonly NavGroup[];
  /** The entries at the foot of the rail. */
  readonly bottom: readonly NavEntry[];
  readonly home: string;
}

export interface NavPlace {
  readonly shell: Shell;
  readonly screen: string;
  readonly tab?: string;
  readonly studioId?: string;
  /** Null until the membership is known. */
  readonly permissions: StudioPermissions | null;
}

const CLIENT_TABS: readonly NavItem[] = [
  { label: msg('Cerca'), link: '/app/cerca', screens: ['cerca'] },
  {
    label: msg('Progetti'),
    link: '/app/progetti',
    screens: ['progetti', 'brief', 'inviato', 'progetto', 'thread'],
  },
  { label: msg('Agenda'), link: '/app/appuntamenti', screens: ['appuntamenti'] },
  { label: msg('Avvisi'), link: '/app/avvisi', screens: ['avvisi'] },
];
const [SEARCH, ...CLIENT_OWN] = CLIENT_TABS;

const CLIENT_RAIL_GROUPS: readonly { caption: string; items: readonly NavItem[] }[] = [
  {
    caption: msg('trova'),
    items: [
      SEARCH,
      { label: msg('Cerca artista'), link: '/app/cerca-artista', screens: ['cerca-artista'] },
      { label: msg('Risultati'), link: '/app/risultati', screens: ['risultati'] },
    ],
  },
  {
    caption: msg('occasioni'),
    items: [
      { label: msg('Walk-in'), link: '/app/walk-in', screens: ['walkin'] },
      { label: msg('Guest spot'), link: '/app/guest-spot', screens: ['guest'] },
      { label: msg('Convention'), link: '/app/convention', screens: ['convention'] },
      { label: msg('Flash'), link: '/app/flash', screens: ['flash'] },
      { label: msg('Wanted'), link: '/app/wanted', screens: ['wanted'] },
    ],
  },
  { caption: msg('le mie cose'), items: CLIENT_OWN },
];
const CLIENT_RAIL_BOTTOM: NavItem = { label: msg('Account'), link: '/app/account', screens: ['account'] };

const ARTIST_NAV: readonly NavItem[] = [
  { label: msg('Oggi'), link: '/artista', screens: ['a-oggi'] },
  {
    label: msg('Richieste'),
    link: '/artista/richieste',
    screens: ['a-richieste', 'a-richiesta', 'a-conversazione'],
  },
  { label: msg('Calendario'), link: '/artista/calendario', screens: ['a-calendario'] },
  { label: msg('Lavori'), link: '/artista/lavori', screens: ['a-lavori'] },
  {
    label: msg('Profilo'),
    link: '/artista/profilo',
    screens: ['a-profilo', 'a-modifica', 'a-wanted', 'a-lista-attesa'],
  },
];
const ARTIST_RAIL_BOTTOM: NavItem = {
  label: msg('Impostazioni'),
  link: '/artista/impostazioni',
  screens: ['a-impostazioni'],
};

/** Links are relative to the studio's URL. */
const STUDIO_TABS: readonly NavItem[] = [
  { label: msg('Oggi'), link: '', screens: ['s-oggi'] },
  { label: msg('Richieste'), link: '/richieste', screens: ['s-richieste', 's-richiesta'], gate: 'requests' },
  { label: msg('Agenda'), link: '/agenda', screens: ['s-agenda'], gate: 'calendar' },
  { label: msg('Studio'), link: '/studio', screens: ['s-hub'], gate: 'hub' },
  { label: msg('Profilo'), link: '/profilo', screens: ['s-profilo'], gate: 'profile' },
];
const STUDIO_MORE: readonly NavItem[] = [
  { label: msg('Walk-in al bancone'), link: '/banco', screens: ['s-banco'], gate: 'banco' },
  { label: msg('Consensi'), link: '/consensi', screens: ['s-consensi'], gate: 'consensi' },
  { label: msg('Team'), link: '/team', screens: ['s-team', 's-membro'], gate: 'team' },
  { label: msg('Postazioni'), link: '/postazioni', screens: ['s-postazioni'], gate: 'stations' },
  { label: msg('Guest'), link: '/guest', screens: ['s-guest'], gate: 'guests' },
  { label: msg('Impostazioni'), link: '/impostazioni', screens: ['s-impostazioni'], gate: 'settings' },
];

/** Returns the tabs and the rail of a signed-in area, in the current language. */
export function navigationModel(place: NavPlace): NavModel {
  const asTab = (item: NavItem) => entry(item, item.label === place.tab);
  const asRailEntry = (item: NavItem) => entry(item, item.screens.includes(place.screen));

  switch (place.shell) {
    case 'cli':
      return {
        tabs: CLIENT_TABS.map(asTab),
        groups: CLIENT_RAIL_GROUPS.map(({ caption, items }) => ({
          caption: translate(caption),
          items: items.map(asRailEntry),
        })),
        bottom: [asRailEntry(CLIENT_RAIL_BOTTOM)],
        home: '/app/cerca',
      };
    case 'art':
      return {
        tabs: ARTIST_NAV.map(asTab),
        groups: [{ items: ARTIST_NAV.map(asRailEntry) }],
        bottom: [asRailEntry(ARTIST_RAIL_BOTTOM)],
        home: '/artista',
      };
    case 'std': {
      if (!place.studioId) return emptyModel('/studio');
      const home = `/studio/${encodeURIComponent(place.studioId)}`;
      const allowed = (items: readonly NavItem[]) =>
        items
          .filter(({ gate }) => gateAllows(place.permissions, gate))
          .map((item) => ({ ...item, link: home + item.link }));
      const tabs = allowed(STUDIO_TABS);
      const groups = [
        { items: tabs.map(asRailEntry) },
        { caption: translate('studio'), items: allowed(STUDIO_MORE).map(asRailEntry) },
      ];
      return {
        tabs: tabs.map(asTab),
        groups: groups.filter(({ items }) => items.length > 0),
        // With only one studio, the picker would open it at once. `scegli` makes it show the list.
        bottom: [
          { label: translate('Selettore studio'), link: '/studio', active: false, query: { scegli: '1' } },
        ],
        home,
      };
    }
    case 'pub':
      return emptyModel('/');
  }
}

function entry({ label, link }: NavItem, active: boolean): NavEntry {
  return { label: translate(label), link, active };
}

function emptyModel(home: string): NavModel {
  return { tabs: [], groups: [], bottom: [], home };
}
