import { PROPOSAL_MAX_PRICE_CENTS } from '../../../../../contract/limits.ts';
import type { ArtistSettings } from '../../../../../contract/settings.ts';
import { changedFields, withChanges } from '../../../domain/changes.ts';
import { formatMoney } from '../../../domain/money.ts';
import { translate } from '../../../domain/translate.ts';
import { patch, saveIntent, type SaveIntent } from '../settings/intents.ts';

/** Lowest and highest price in euros, as typed. */
export interface PriceFields {
  readonly min: string;
  readonly max: string;
}

export function priceRangeFields({ requests }: ArtistSettings): PriceFields {
  const euros = (cents: number) => String(Math.round(cents / 100));
  return { min: euros(requests.priceRange.minCents), max: euros(requests.priceRange.maxCents) };
}

/** Parses whole euros. Points and commas may only separate thousands. */
export function parseEuros(typed: string): number | null {
  const text = typed.replace(/[€\s]/g, '');
  return /^(\d+|\d{1,3}([.,]\d{3})*)$/.test(text) ? Number(text.replace(/[.,]/g, '')) : null;
}

export function priceRangeProblem(fields: PriceFields): { field: keyof PriceFields; message: string } | null {
  const [min, max] = [parseEuros(fields.min), parseEuros(fields.max)];
  for (const [field, euros] of [['min', min] as const, ['max', max] as const]) {
    if (euros === null) {
      return { field, message: translate('Scrivi un importo intero in euro, per esempio 150.') };
    }
    if (euros * 100 > PROPOSAL_MAX_PRICE_CENTS) {
      const amount = formatMoney(PROPOSAL_MAX_PRICE_CENTS);
      return { field, message: translate('Al massimo {amount}.', { amount }) };
    }
  }
  if (Number(min) <= Number(max)) return null;
  return {
    field: 'max',
    message: translate('Il massimo è più basso del minimo: controlla i due importi.'),
  };
}

/**
 * Returns null if a field is invalid or nothing has changed. `settings` are those that the fields were filled
 * from.
 */
export function priceRangeIntent(settings: ArtistSettings, fields: PriceFields): SaveIntent | null {
  if (priceRangeProblem(fields)) return null;
  const [before, after] = [priceRangeFields(settings), fields].map(({ min, max }) => ({
    minCents: Number(parseEuros(min)) * 100,
    maxCents: Number(parseEuros(max)) * 100,
  }));
  const { minCents: priceMinCents, maxCents: priceMaxCents } = changedFields(before, after);
  if (priceMinCents === undefined && priceMaxCents === undefined) return null;
  return saveIntent('requests', { priceMinCents, priceMaxCents }, (settings) => {
    const priceRange = withChanges(settings.requests.priceRange, before, after);
    return patch('requests', { priceRange })(settings);
  });
}
