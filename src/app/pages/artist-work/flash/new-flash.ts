import type { NewFlashBody } from '../../../../../contract/artist-work.ts';
import { FLASH_TITLE_MAX, PROPOSAL_MAX_PRICE_CENTS } from '../../../../../contract/limits.ts';
import { DEFAULT_TIME_ZONE } from '../../../domain/dates/day-keys.ts';
import { formatMoney } from '../../../domain/money.ts';
import { stillMissing } from '../../../domain/short-texts.ts';
import { translate } from '../../../domain/translate.ts';
import { endOfDay, parseSizeCm } from '../work-fields.ts';

export interface NewFlashForm {
  readonly imageUrl: string | null;
  readonly title: string;
  /** In euros. */
  readonly price: string;
  readonly size: string;
  /** Last day on which the design is offered; empty for no end date. */
  readonly until: string;
  readonly styleSlug: string | null;
}

export const EMPTY_NEW_FLASH_FORM: NewFlashForm = {
  imageUrl: null,
  title: '',
  price: '',
  size: '',
  until: '',
  styleSlug: null,
};

export function parsePriceEuros(text: string): number | null {
  const euros = readEuros(text);
  return euros !== null && euros * 100 <= PROPOSAL_MAX_PRICE_CENTS ? euros : null;
}

/**
 * Parses whole euros. Points separate thousands, but a point before the last two digits means cents, which
 * aren't allowed.
 */
function readEuros(text: string): number | null {
  const price = text.replace(/[€\s]/g, '').replace(/[.,]0{1,2}$/, '');
  if (/\.\d\d$/.test(price)) return null;
  const digits = price.replaceAll('.', '');
  return /^\d+$/.test(digits) ? Number(digits) : null;
}

export const isPriceWrong = ({ price }: NewFlashForm): boolean =>
  price.trim() !== '' && parsePriceEuros(price) === null;
export const isSizeWrong = ({ size }: NewFlashForm): boolean =>
  size.trim() !== '' && parseSizeCm(size) === null;

/** Returns one line about what is missing or invalid. */
export function newFlashHint(form: NewFlashForm): string {
  const missing = [
    !form.imageUrl && translate('la foto'),
    !form.title.trim() && translate('il titolo'),
    !form.price.trim() && translate('il prezzo'),
    !form.size.trim() && translate('la misura'),
  ].filter((label) => label !== false);
  return [
    missing.length ? stillMissing(missing) : '',
    isPriceWrong(form) ? priceHint(form.price) : '',
    isSizeWrong(form) ? translate('La misura va in centimetri interi, per esempio 12.') : '',
  ]
    .filter(Boolean)
    .join(' ');
}

function priceHint(price: string): string {
  if (readEuros(price) === null) return translate('Il prezzo va in euro interi, per esempio 260.');
  const amount = formatMoney(PROPOSAL_MAX_PRICE_CENTS);
  return translate('Il prezzo può essere al massimo {amount}.', { amount });
}

/** Returns null if anything is missing or invalid. */
export function newFlashPayload(form: NewFlashForm, zone = DEFAULT_TIME_ZONE): NewFlashBody | null {
  const { imageUrl, until, styleSlug } = form;
  const title = form.title.trim().slice(0, FLASH_TITLE_MAX);
  const euros = parsePriceEuros(form.price);
  const sizeCm = parseSizeCm(form.size);
  if (!imageUrl || !title || euros === null || sizeCm === null) return null;
  return {
    imageUrl,
    title,
    priceCents: euros * 100,
    sizeCm,
    availableUntil: endOfDay(zone, until),
    styleSlug,
  };
}
