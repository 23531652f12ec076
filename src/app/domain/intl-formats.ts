import { currentLocale, currentLocaleTag } from './translate.ts';

/**
 * Caches the `Intl` formatters, because creating one is much slower than using it. They format dates and numbers in
 * every language except Italian, which has its own code.
 */
function cached<Options, Format>(make: (tag: string, options: Options) => Format) {
  const made = new Map<string, Format>();
  return (options: Options): Format => {
    const tag = currentLocaleTag();
    const key = tag + JSON.stringify(options);
    let format = made.get(key);
    if (!format) made.set(key, (format = make(tag, options)));
    return format;
  };
}

const dateFormat = /* @__PURE__ */ cached(
  (tag, fields: Intl.DateTimeFormatOptions) => new Intl.DateTimeFormat(tag, { ...fields, timeZone: 'UTC' }),
);

export const numberFormat = /* @__PURE__ */ cached(
  (tag, options: Intl.NumberFormatOptions) => new Intl.NumberFormat(tag, options),
);

export const relativeTimeFormat = /* @__PURE__ */ cached(
  (tag, options: Intl.RelativeTimeFormatOptions) => new Intl.RelativeTimeFormat(tag, options),
);

export interface CalendarDay {
  readonly year: number;
  /** 1 to 12 */
  readonly month: number;
  readonly day: number;
}

export function intlDate(day: CalendarDay, fields: Intl.DateTimeFormatOptions): string {
  return inFrench(dateFormat(fields).format(noonUtc(day)));
}

/** Formats a date range, without repeating what both days have in common. */
export function intlDateRange(
  start: CalendarDay,
  end: CalendarDay,
  fields: Intl.DateTimeFormatOptions,
): string {
  return inFrench(dateFormat(fields).formatRange(noonUtc(start), noonUtc(end)));
}

/** In French, the first day of a month is "1er", which `Intl` doesn't write. */
const inFrench = (date: string) =>
  currentLocale() === 'fr' ? date.replace(/(^|\D)1(?=\s\p{L})/gu, (first) => `${first}er`) : date;

export function formatPercent(percent: number): string {
  return numberFormat({ style: 'percent' }).format(Math.round(percent) / 100);
}

/** Noon in UTC, so that every device shows the intended day. */
function noonUtc({ year, month, day }: CalendarDay): number {
  return Date.UTC(year, month - 1, day, 12);
}

export function upperCase(text: string): string {
  return text.toLocaleUpperCase(currentLocaleTag());
}

export function upperFirst(text: string): string {
  return upperCase(text.charAt(0)) + text.slice(1);
}
