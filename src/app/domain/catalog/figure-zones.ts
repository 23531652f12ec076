import { lazy } from '../lazy.ts';
import { everywhere, type LocaleCode, type LocalizedText } from '../locales.ts';
import { percentOf } from '../percent.ts';
import { BODY_ZONES, regionById, type BodyZone } from './body-map.ts';
import { type BodyViewId } from './body-regions.ts';
import { zonePreviewShape } from './zone-shapes.ts';

export type ZoneGroup =
  'testa' | 'collo' | 'torace' | 'schiena' | 'fianco' | 'braccio' | 'mano' | 'piede' | 'gamba';

const GROUP_OF_REGION: Readonly<Record<string, ZoneGroup>> = {
  testa: 'testa',
  nuca: 'testa',
  'l-testa': 'testa',
  collo: 'collo',
  'l-collo': 'collo',
  petto: 'torace',
  addome: 'torace',
  bacino: 'torace',
  spalle: 'schiena',
  'schiena-alta': 'schiena',
  'schiena-bassa': 'schiena',
  glutei: 'schiena',
  'l-costato': 'fianco',
  'l-fianco': 'fianco',
};

export function zoneGroup(zone: BodyZone): ZoneGroup {
  const region = regionById(zone.regionId)?.protoId ?? '';
  const group = GROUP_OF_REGION[region];
  if (group) return group;
  if (/braccio|l-mano/.test(region)) return /polso|mano|dita/i.test(zone.name) ? 'mano' : 'braccio';
  return /caviglia|piede|tendine/i.test(zone.name) ? 'piede' : 'gamba';
}

/** A zone on a figure that is 260 wide and 430 high. */
export interface FigureZone {
  readonly slug: string;
  readonly name: string;
  readonly label: LocalizedText;
  readonly side: BodyViewId;
  readonly box: readonly [x: number, y: number, width: number, height: number, radius: number];
  readonly group: ZoneGroup;
  readonly spanCm: readonly [width: number, length: number];
}

export const FIGURE_ZONES: readonly FigureZone[] = /* @__PURE__ */ BODY_ZONES.map(figureZone);

const figureZones = /* @__PURE__ */ lazy(() => new Map(FIGURE_ZONES.map((zone) => [zone.slug, zone])));

export function figureZone(zone: BodyZone): FigureZone {
  const [x, y, width, height] = regionById(zone.regionId)?.hit ?? [0, 0, 0, 0];
  const { L, W } = zonePreviewShape(zone.slug);
  return {
    slug: zone.slug,
    name: zone.name,
    label: everywhere(zone.name),
    side: zone.viewId,
    box: [percentOf(260, x), percentOf(430, y), percentOf(260, width), percentOf(430, height), 4],
    group: zoneGroup(zone),
    spanCm: [W, L],
  };
}

export function figureZoneBySlug(slug: string): FigureZone | undefined {
  return figureZones().get(slug);
}

/** Returns the Italian name in every language, because zone names are translated with `translate`. */
export function zoneLabelIn(slug: string, locale: LocaleCode): string {
  return figureZoneBySlug(slug)?.label[locale] ?? slug;
}
