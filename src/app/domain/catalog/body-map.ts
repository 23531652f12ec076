import { lazy } from '../lazy.ts';
import { slugify } from '../slug.ts';
import {
  BODY_VIEW_DEFS,
  REGION_TEMPLATES,
  type BodyViewId,
  type BodyViewKey,
  type HitBox,
  type RegionTemplate,
} from './body-regions.ts';

export interface BodyZone {
  readonly slug: string;
  /** Italian name, which is also the stored value. */
  readonly name: string;
  readonly wholeRegion: boolean;
  /** Largest recommended size for this zone. */
  readonly capCm: number;
  /** Slug of the same zone on the other side of the body. */
  readonly pairSlug: string | null;
  /** Id of the first region that lists the zone. */
  readonly regionId: string;
  readonly regionIds: readonly string[];
  /** View that contains the first region. */
  readonly viewId: BodyViewId;
  readonly position: number;
}

export interface BodyRegion {
  readonly id: string;
  /** The id without its side, which the left and the right region share. */
  readonly protoId: string;
  readonly viewId: BodyViewId;
  readonly name: string;
  readonly hit: HitBox;
  readonly zones: readonly BodyZone[];
}

export interface BodyView {
  readonly id: BodyViewId;
  readonly label: string;
  readonly protoKey: BodyViewKey;
  readonly hint: string;
  readonly regions: readonly BodyRegion[];
}

export const BODY_VIEWS: readonly BodyView[] = /* @__PURE__ */ buildBodyMap();

export const BODY_REGIONS: readonly BodyRegion[] = /* @__PURE__ */ BODY_VIEWS.flatMap(
  ({ regions }) => regions,
);

export const BODY_ZONES: readonly BodyZone[] = /* @__PURE__ */ listZones();

const zonesBySlug = /* @__PURE__ */ lazy(() => new Map(BODY_ZONES.map((zone) => [zone.slug, zone])));
const zonesByName = /* @__PURE__ */ lazy(() => new Map(BODY_ZONES.map((zone) => [zone.name, zone])));
const regionsById = /* @__PURE__ */ lazy(() => new Map(BODY_REGIONS.map((region) => [region.id, region])));

/** Builds the body map. A zone that several regions list is created once and shared by them. */
export function buildBodyMap(): BodyView[] {
  const zones = new Map<string, BodyZone & { regionIds: string[] }>();
  const names = new Set(
    Object.values(REGION_TEMPLATES).flatMap((regions) =>
      regions.flatMap((region) => region.zones.map(([name]) => name)),
    ),
  );

  const buildRegion = (template: RegionTemplate, viewId: BodyViewId): BodyRegion => {
    const id = template.id + (viewId === 'LEFT' ? '-sx' : viewId === 'RIGHT' ? '-dx' : '');
    return {
      id,
      protoId: template.id,
      viewId,
      name: template.label,
      hit: template.hit,
      zones: template.zones.map(([name, capCm, whole]) => {
        let zone = zones.get(name);
        if (!zone) {
          const twin = otherSide(name);
          zone = {
            slug: slugify(name),
            name,
            wholeRegion: whole !== undefined,
            capCm,
            pairSlug: twin && names.has(twin) ? slugify(twin) : null,
            regionId: id,
            regionIds: [],
            viewId,
            position: zones.size,
          };
          zones.set(name, zone);
        }
        zone.regionIds.push(id);
        return zone;
      }),
    };
  };

  return BODY_VIEW_DEFS.map(({ key, id, label, hint }) => ({
    id,
    label,
    protoKey: key,
    hint,
    regions: REGION_TEMPLATES[key].map((template) => buildRegion(template, id)),
  }));
}

/** Swaps "sx" and "dx" in a zone name. Null for a zone without a side. */
function otherSide(name: string): string | null {
  const twin = name.replace(/ (sx|dx)\b/, (_, side: string) => (side === 'sx' ? ' dx' : ' sx'));
  return twin === name ? null : twin;
}

function listZones(): BodyZone[] {
  return [...new Set(BODY_REGIONS.flatMap(({ zones }) => zones))];
}

export function zoneBySlug(slug: string): BodyZone | undefined {
  return zonesBySlug().get(slug);
}

export function zoneByName(name: string): BodyZone | undefined {
  return zonesByName().get(name);
}

export function findZone(slugOrName: string): BodyZone | undefined {
  return zoneBySlug(slugOrName) ?? zoneByName(slugOrName);
}

export function regionById(id: string): BodyRegion | undefined {
  return regionsById().get(id);
}

export function isZonePair(slug: string, otherSlug: string): boolean {
  return zoneBySlug(slug)?.pairSlug === otherSlug;
}

/** Zones of a view that cover a whole region, for quick selection. */
export function wholeRegionZones(viewId: string): BodyZone[] {
  const regions = BODY_VIEWS.find((view) => view.id === viewId)?.regions ?? [];
  const whole = regions.flatMap(({ zones }) => zones).filter((zone) => zone.wholeRegion);
  return [...new Set(whole)];
}
