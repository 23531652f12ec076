/** One-line summaries of wanted posts and flash designs: zone, size and price. */
import { midSentenceLabel, styleLabel, zoneLabel } from '../brief/stored-names.ts';
import { PLACE_NAMES } from '../catalog/place-names.ts';
import { upperFirst } from '../intl-formats.ts';
import { formatMoney } from '../money.ts';
import { joinParts } from '../short-texts.ts';
import { currentLocaleTag, isItalianLocale, translate } from '../translate.ts';

interface Named {
  readonly slug?: string | null;
  readonly name: string;
}

interface SizeRange {
  readonly sizeMinCm?: number | null;
  readonly sizeMaxCm?: number | null;
}

export interface WantedSpec extends SizeRange {
  readonly places?: readonly Named[] | null;
  readonly priceNote?: string | null;
  readonly reducedRate?: boolean | null;
  readonly sessions?: number | null;
  readonly styles?: readonly Named[] | null;
}

/** "Braccio o gamba · 10+ cm · tariffa ridotta" */
export function wantedSpecLine(post: WantedSpec): string {
  return joinParts(placesText(post.places ?? []), wantedSizeText(post), wantedPriceNote(post));
}

export interface FlashSpec extends SizeRange {
  readonly styles?: readonly Named[] | null;
  readonly priceCents?: number | null;
}

/** "Fineline · 8–12 cm · 150 € · prezzo e misura già fissati" */
export function flashSpecLine(flash: FlashSpec): string {
  return joinParts(
    flash.styles?.length ? styleLabel(flash.styles[0]) : '',
    flashSizeText(flash),
    flash.priceCents == null ? '' : formatMoney(flash.priceCents),
    translate('prezzo e misura già fissati'),
  );
}

function placesText(places: readonly Named[]): string {
  const nameOfBase = new Map(places.map(({ name }) => [placeBase(name), name]));
  nameOfBase.delete('');
  if (isItalianLocale()) return upperFirst([...nameOfBase.keys()].join(' o '));
  const labels = [...nameOfBase].map(([base, name]) => placeLabel(base, name));
  return upperFirst(new Intl.ListFormat(currentLocaleTag(), { type: 'disjunction' }).format(labels));
}

/** Removes endings such as "sx" and "intero" from a zone's name, and lower-cases it. */
function placeBase(name: string): string {
  return name
    .trim()
    .replace(/(?:\s+(?:sx|dx|inter[ao]|intern[ao]))+$/i, '')
    .toLowerCase();
}

function placeLabel(base: string, name: string): string {
  const place = upperFirst(base);
  return midSentenceLabel(PLACE_NAMES.has(place) ? translate(place) : zoneLabel(name));
}

/** "10+ cm" for a wide or open-ended range. */
function wantedSizeText({ sizeMinCm, sizeMaxCm }: SizeRange): string {
  const min = Math.max(0, sizeMinCm ?? 0);
  const max = Math.max(0, sizeMaxCm ?? 0);
  if (!min) return max ? `${max} cm` : '';
  if (!max || max >= 2 * min) return `${min}+ cm`;
  return rangeText(min, max);
}

function wantedPriceNote({ priceNote, reducedRate, sessions, styles }: WantedSpec): string {
  if (priceNote?.trim()) return priceNote.trim();
  if (reducedRate) return translate('tariffa ridotta');
  if (sessions && sessions > 1) return translate('{n} sedute', { n: sessions });
  return styles?.length ? midSentenceLabel(styleLabel(styles[0])) : '';
}

function flashSizeText({ sizeMinCm, sizeMaxCm }: SizeRange): string {
  if (sizeMinCm == null) return sizeMaxCm == null ? '' : translate('fino a {max} cm', { max: sizeMaxCm });
  return sizeMaxCm == null ? `${sizeMinCm}+ cm` : rangeText(sizeMinCm, sizeMaxCm);
}

function rangeText(min: number, max: number): string {
  return min === max ? `${min} cm` : `${min}–${max} cm`;
}
