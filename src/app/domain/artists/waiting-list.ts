import { formatDayMonth, formatPrepositionDate } from '../dates/date-texts.ts';
import type { Instant } from '../dates/day-keys.ts';
import { isItalianLocale, translate } from '../translate.ts';

/** "In lista dall’8 mag" */
export function waitingSinceText(since: Instant, zone: string): string {
  return isItalianLocale()
    ? `In lista ${formatPrepositionDate('dal', since, zone)}`
    : translate('In lista dal {date}', { date: formatDayMonth(since, zone) });
}
