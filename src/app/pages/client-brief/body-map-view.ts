/** State of the body map, and the data to render it. */
import { zoneSlugLabel } from '../../domain/brief/brief-labels.ts';
import {
  BODY_VIEWS,
  type BodyRegion,
  type BodyView,
  isZonePair,
  wholeRegionZones,
} from '../../domain/catalog/body-map.ts';
import type { BodyViewId } from '../../domain/catalog/body-regions.ts';
import { localized, type LocalizedText } from '../../domain/locales.ts';
import { currentLocale, translate } from '../../domain/translate.ts';

export interface BodyMapState {
  readonly view: BodyViewId;
  /** Region whose zones are listed. */
  readonly mapRegion: string | null;
  /** Whether the zones of all regions in this view are listed. */
  readonly allZones: boolean;
}

export interface ViewTab {
  readonly id: BodyViewId;
  readonly label: string;
  readonly on: boolean;
}

/** Area of the figure that opens a region when tapped. Coordinates are percentages of the figure. */
export interface RegionHotspot {
  readonly id: string;
  readonly label: string;
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
  readonly mark: 'selected' | 'active' | 'none';
  readonly region: BodyRegion;
}

interface ZoneListItem {
  readonly slug: string;
  readonly name: string;
  /** The zone covers its whole region. */
  readonly wide: boolean;
  readonly on: boolean;
}

interface ZoneListGroup {
  readonly region: BodyRegion;
  readonly name: string;
  readonly showName: boolean;
  readonly items: readonly ZoneListItem[];
}

export interface ZoneListPanel {
  readonly open: boolean;
  readonly title: string;
  readonly linkLabel: string;
  readonly hint: string;
  readonly groups: readonly ZoneListGroup[];
}

export interface QuickZone {
  readonly slug: string;
  readonly name: string;
  readonly view: BodyViewId;
  readonly regionId: string;
}

/** Part of the drawn figure. Coordinates are percentages of the figure. */
export interface SilhouetteBox {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
  readonly radius: string;
  /** Whether it is a limb on the far side of the body, in a view from the side. */
  readonly far: boolean;
}

const BODY_VIEW_LABELS: Readonly<Record<BodyViewId, LocalizedText>> = {
  FRONT: localized('Fronte', 'Front', 'Frente', 'Face', 'Vorne'),
  BACK: localized('Retro', 'Back', 'Espalda', 'Dos', 'Hinten'),
  LEFT: localized('Lato sx', 'Left', 'Lado izq.', 'Profil g.', 'Links'),
  RIGHT: localized('Lato dx', 'Right', 'Lado der.', 'Profil d.', 'Rechts'),
};

const LEFT = localized('SX', 'L', 'IZQ.', 'G.', 'LI.');
const RIGHT = localized('DX', 'R', 'DER.', 'D.', 'RE.');

/** Labels to the left and right of the figure. They name the sides of the client's own body. */
const SIDES: Readonly<Partial<Record<BodyViewId, readonly [LocalizedText, LocalizedText]>>> = {
  FRONT: [LEFT, RIGHT],
  BACK: [RIGHT, LEFT],
};

const VIEW_ORDER: readonly BodyViewId[] = ['FRONT', 'BACK', 'LEFT', 'RIGHT'];

function bodyViewById(id: string): BodyView {
  return BODY_VIEWS.find((view) => view.id === id) ?? BODY_VIEWS[0];
}

function bodyViewLabel(id: BodyViewId): string {
  return BODY_VIEW_LABELS[id]?.[currentLocale()] ?? id;
}

export function viewTabs(current: BodyViewId): ViewTab[] {
  return VIEW_ORDER.map((id) => ({ id, label: bodyViewLabel(id), on: id === current }));
}

/** Empty for the views from the side, which show only one side of the body. */
export function sideLabels(id: BodyViewId): string[] {
  return (SIDES[id] ?? []).map((side) => side[currentLocale()]);
}

export function viewHint(id: BodyViewId): string {
  return translate(bodyViewById(id).hint);
}

/** Returns the open region, or else the first one with a chosen zone, so that the choice is visible. */
function activeRegion(
  viewId: BodyViewId,
  openRegion: string | null,
  chosen: readonly string[],
): BodyRegion | undefined {
  const { regions } = bodyViewById(viewId);
  return regions.find(({ id }) => id === openRegion) ?? regions.find((region) => holdsAny(region, chosen));
}

export function regionHotspots(
  viewId: BodyViewId,
  openRegion: string | null,
  chosen: readonly string[],
): RegionHotspot[] {
  const active = activeRegion(viewId, openRegion, chosen);
  return bodyViewById(viewId).regions.map((region) => {
    const [x, y, w, h] = region.hit;
    const mark = holdsAny(region, chosen) ? 'selected' : region === active ? 'active' : 'none';
    return { id: region.id, label: translate(region.name), x, y, w, h, mark, region };
  });
}

export function zoneListPanel(
  viewId: BodyViewId,
  openRegion: string | null,
  allZones: boolean,
  chosen: readonly string[],
): ZoneListPanel {
  const group = (region: BodyRegion): ZoneListGroup => ({
    region,
    name: translate(region.name),
    showName: allZones,
    items: region.zones.map(({ slug, wholeRegion }) => ({
      slug,
      name: zoneSlugLabel(slug),
      wide: wholeRegion,
      on: chosen.includes(slug),
    })),
  });
  if (allZones) {
    return {
      open: true,
      title: translate('Tutte le zone di questa vista'),
      linkLabel: translate('Torna alla mappa'),
      hint: translate('Scegli una o più zone. Puoi selezionarne anche di parti diverse.'),
      groups: bodyViewById(viewId).regions.map(group),
    };
  }
  const active = activeRegion(viewId, openRegion, chosen);
  return {
    open: active !== undefined,
    title: active ? translate(active.name) : '',
    linkLabel: translate('Vedi elenco completo'),
    hint: translate('Ora scegli la zona precisa.'),
    groups: active ? [group(active)] : [],
  };
}

export function setMapView(state: BodyMapState, view: BodyViewId): BodyMapState {
  return { ...state, view, mapRegion: null };
}

export function toggleAllZones(state: BodyMapState): BodyMapState {
  const allZones = !state.allZones;
  return { ...state, allZones, mapRegion: allZones ? null : state.mapRegion };
}

export function openMapRegion(state: BodyMapState, mapRegion: string): BodyMapState {
  return { ...state, mapRegion, allZones: false };
}

export function closeMapRegion(state: BodyMapState): BodyMapState {
  return { ...state, mapRegion: null, allZones: false };
}

/**
 * Returns the zones that cover a whole region, for clients who skip the map. These clients don't turn the
 * figure, so the front view includes the back as well.
 */
export function quickZones(viewId: BodyViewId): QuickZone[] {
  const zones = quickZonesIn(viewId);
  if (viewId !== 'FRONT') return zones;
  return [...zones, ...quickZonesIn('BACK').filter(({ slug }) => slug === 'schiena-intera')];
}

function quickZonesIn(view: BodyViewId): QuickZone[] {
  const { regions } = bodyViewById(view);
  return wholeRegionZones(view).map((zone) => ({
    slug: zone.slug,
    name: zoneSlugLabel(zone.slug),
    view,
    regionId: regions.find(({ zones }) => zones.includes(zone))?.id ?? zone.regionId,
  }));
}

/** Explains a choice of several zones that may be misunderstood. Empty for most choices. */
export function zoneScopeNote(viewId: BodyViewId, chosen: readonly string[]): string {
  if (chosen.length === 2 && isZonePair(chosen[0], chosen[1])) {
    return translate('Il tatuatore la legge come un disegno solo, specchiato sui due lati.');
  }
  const touched = bodyViewById(viewId).regions.filter((region) => holdsAny(region, chosen));
  return touched.length > 1
    ? translate('Zone su parti diverse del corpo: spesso sono due progetti, e conviene mandarli separati.')
    : '';
}

export function silhouetteBoxes(viewId: BodyViewId): readonly SilhouetteBox[] {
  return viewId === 'LEFT' || viewId === 'RIGHT' ? SIDE_SILHOUETTE : FRONT_SILHOUETTE;
}

function holdsAny(region: BodyRegion, slugs: readonly string[]): boolean {
  return region.zones.some(({ slug }) => slugs.includes(slug));
}

function part(x: number, y: number, w: number, h: number, radius: string, far = false): SilhouetteBox {
  return { x, y, w, h, radius, far };
}

/** In this order: head, neck, shoulders, torso, hips, arms, legs. */
const FRONT_SILHOUETTE: readonly SilhouetteBox[] = [
  part(41, 0.5, 18, 10, '46% 46% 42% 42%'),
  part(45.5, 9.5, 9, 4.5, '0'),
  part(26, 12.5, 48, 8, '14px 14px 4px 4px'),
  part(30, 19.5, 40, 17.5, '3px 3px 8px 8px'),
  part(33, 36, 34, 8.5, '5px 5px 14px 14px'),
  part(20, 14, 9, 17, '8px'),
  part(19, 30.5, 8, 15, '8px'),
  part(19.5, 45, 7.5, 6, '5px'),
  part(71, 14, 9, 17, '8px'),
  part(73, 30.5, 8, 15, '8px'),
  part(73, 45, 7.5, 6, '5px'),
  part(34.5, 43.5, 13, 20, '9px'),
  part(35.5, 62.5, 11, 19, '7px'),
  part(34.5, 80.5, 12, 5.5, '4px 8px 8px 4px'),
  part(52.5, 43.5, 13, 20, '9px'),
  part(53.5, 62.5, 11, 19, '7px'),
  part(53.5, 80.5, 12, 5.5, '8px 4px 4px 8px'),
];

const SIDE_SILHOUETTE: readonly SilhouetteBox[] = [
  part(36, 0.5, 22, 10, '50% 44% 40% 46%'),
  part(43, 9.5, 12, 4.5, '0'),
  part(38, 13, 26, 24, '8px 6px 6px 8px'),
  part(30, 15, 11, 16, '7px', true),
  part(29, 30, 10, 15, '7px', true),
  part(29, 44.5, 10, 5.5, '5px', true),
  part(38, 36, 28, 8.5, '6px'),
  part(39, 43.5, 16, 20, '9px'),
  part(40, 62.5, 13, 19, '7px'),
  part(34, 80.5, 22, 5.5, '4px 9px 9px 4px'),
];
