/** Texts for offering a free slot to a client whose project would fit into it. */
import { midSentenceLabel, styleLabel, zoneLabel } from '../brief/stored-names.ts';
import { formatWeekdayDateUpper } from '../dates/date-texts.ts';
import { DEFAULT_TIME_ZONE, type Instant, endOf } from '../dates/day-keys.ts';
import { formatTimeRange } from '../dates/times.ts';
import { formatHours } from '../measures.ts';
import { joinParts } from '../short-texts.ts';
import { isItalianLocale } from '../translate.ts';

export interface SmartFillSummary {
  readonly who: string;
  readonly what: string;
  readonly when: string;
  readonly duration: string;
}

interface OfferedGap {
  readonly client: string;
  readonly zones: readonly string[];
  readonly style: string | null;
  readonly startsAt: Instant;
  readonly durationMin: number;
  readonly tz?: string;
}

export function smartFillSummary({
  client,
  zones,
  style,
  startsAt,
  durationMin,
  tz = DEFAULT_TIME_ZONE,
}: OfferedGap): SmartFillSummary {
  return {
    who: client,
    what: workInShort(zones, style),
    when: joinParts(
      formatWeekdayDateUpper(startsAt, tz),
      formatTimeRange(startsAt, endOf(startsAt, durationMin), tz),
    ),
    duration: formatHours(durationMin / 60),
  };
}

/** "costato · fineline": the first zone and the style, worded for use within a sentence. */
export function workInShort(zones: readonly string[], style: string | null | undefined): string {
  const [zone = ''] = zones;
  return isItalianLocale()
    ? joinParts(zone.trim().toLowerCase(), style?.trim().toLowerCase())
    : joinParts(midSentenceLabel(zoneLabel(zone.trim())), midSentenceLabel(styleLabel(style?.trim() ?? '')));
}
