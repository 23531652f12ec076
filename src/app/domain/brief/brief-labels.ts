import type { TimeWindow } from '../../../../contract/shared.ts';
import { zoneBySlug } from '../catalog/body-map.ts';
import { moodBySlug } from '../catalog/moods.ts';
import { styleBySlug } from '../catalog/styles.ts';
import { joinParts } from '../short-texts.ts';
import { currentLocale, isItalianLocale, translate } from '../translate.ts';
import { BUDGET_BANDS, RADIUS_OPTIONS, timingOf, WEEKDAY_OPTIONS } from './brief-options.ts';

export function zoneSlugLabel(slug: string): string {
  const zone = zoneBySlug(slug);
  return zone ? translate(zone.name) : slug;
}

export function zoneListLabel(slugs: readonly string[]): string {
  return slugs.map(zoneSlugLabel).join(' + ');
}

export function styleSlugLabel(slug: string): string {
  return styleBySlug(slug)?.label[currentLocale()] ?? slug;
}

export function moodSlugLabel(slug: string): string {
  return moodBySlug(slug)?.label[currentLocale()] ?? slug;
}

/** Returns the item's label from `labelOf`, or its Italian name if the language is Italian or has no label. */
export function localizedCatalogName(
  item: { readonly slug: string; readonly name: string },
  labelOf: (slug: string) => string,
): string {
  if (isItalianLocale()) return item.name;
  const label = labelOf(item.slug);
  return label && label !== item.slug ? label : item.name;
}

export function budgetBandLabel(id: string | null | undefined): string | null {
  const band = BUDGET_BANDS.find((option) => option.id === id);
  return band ? translate(band.label) : null;
}

export function timeWindowLabel(window: TimeWindow | null | undefined): string | null {
  const timing = window && timingOf(window);
  return timing ? translate(timing.label) : null;
}

export function travelRadiusLabel(km: number | null | undefined): string | null {
  if (km == null) return null;
  const option = RADIUS_OPTIONS.find((radius) => radius.km === km);
  return option ? translate(option.label) : translate('Fino a {km} km', { km });
}

export function weekdayLabel(weekday: number): string {
  const option = WEEKDAY_OPTIONS.find(({ day }) => day === weekday);
  return option ? translate(option.label) : String(weekday);
}

/** "Mar, Gio · pomeriggio". Omits the weekdays if all seven are selected. */
export function preferredTimesText(weekdays: readonly number[], timeOfDay?: string | null): string {
  const days = weekdays.length < 7 ? weekdays.map(weekdayLabel).join(', ') : '';
  const time =
    timeOfDay === 'MORNING' ? translate('mattina') : timeOfDay === 'AFTERNOON' ? translate('pomeriggio') : '';
  return joinParts(days, time);
}
