import { numberFormat } from './intl-formats.ts';
import { currentLocale, isItalianLocale, translate } from './translate.ts';

/** Whole euros: "1500 €" in Italian, "€1,500" in English. */
export function formatMoney(cents: number): string {
  return withEuroSign(wholeEuros(cents));
}

/** "50–150 €". With only one limit: "fino a 150 €" or "oltre 50 €". */
export function formatMoneyRange(
  minCents: number | null | undefined,
  maxCents: number | null | undefined,
  spaced = false,
): string {
  if (minCents == null)
    return maxCents == null ? '' : translate('fino a {amount}', { amount: formatMoney(maxCents) });
  if (maxCents == null) return translate('oltre {amount}', { amount: formatMoney(minCents) });
  if (minCents === maxCents) return formatMoney(minCents);
  return withEuroSign([minCents, maxCents].map(wholeEuros).join(spaced ? ' – ' : '–'));
}

function wholeEuros(cents: number): string {
  const euros = Math.round(cents / 100);
  return isItalianLocale() ? String(euros) : numberFormat({ maximumFractionDigits: 0 }).format(euros);
}

function withEuroSign(amount: string): string {
  return currentLocale() === 'en' ? `€${amount}` : `${amount} €`;
}
