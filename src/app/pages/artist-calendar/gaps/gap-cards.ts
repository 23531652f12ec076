import type { CalendarGap, GapCandidate } from '../../../../../contract/calendar.ts';
import { workInShort } from '../../../domain/bookings/smart-fill.ts';
import { columnDayLabel } from '../../../domain/dates/calendar-days.ts';
import { toDateKey } from '../../../domain/dates/day-keys.ts';
import { formatClockRange } from '../../../domain/dates/times.ts';
import { formatFreeHours, formatHours } from '../../../domain/measures.ts';
import { firstWord, formatShortName, joinParts } from '../../../domain/short-texts.ts';
import { translate } from '../../../domain/translate.ts';
import { minuteInDay } from '../days/items.ts';

export interface GapCard {
  readonly startsAt: string;
  readonly when: string;
  readonly len: string;
  readonly countLabel: string;
  readonly candidates: readonly GapCandidateView[];
}

export interface GapCandidateView {
  readonly who: string;
  readonly what: string;
  readonly cta: string;
  readonly source: GapCandidate;
}

/** Maximum number of gaps, and of clients suggested for each. More would look like a list to work through. */
const MOST = 3;

/** Leaves out the requests in `used`, whose clients have just been offered a time. */
export function buildGapCards(
  gaps: readonly CalendarGap[],
  zone: string,
  used: ReadonlySet<string>,
): GapCard[] {
  return gaps.slice(0, MOST).map(({ startsAt, endsAt, freeMinutes, fitting, candidates }) => {
    const day = toDateKey(zone, startsAt);
    const hours = formatClockRange(minuteInDay(zone, startsAt, day), minuteInDay(zone, endsAt, day));
    const left = candidates.filter(({ submissionId }) => !used.has(submissionId));
    const count = fitting - (candidates.length - left.length);
    return {
      startsAt,
      when: joinParts(columnDayLabel(day), hours),
      len: formatFreeHours(freeMinutes),
      countLabel:
        count === 1
          ? translate('{n} richiesta compatibile', { n: 1 })
          : translate('{n} richieste compatibili', { n: count }),
      candidates: left.slice(0, MOST).map(toView),
    };
  });
}

function toView(source: GapCandidate): GapCandidateView {
  const { client, zones, style, neededMinutes } = source;
  const who = formatShortName(client);
  return {
    who,
    what: joinParts(projectWhat(zones, style), formatHours(neededMinutes / 60)),
    cta: translate('Proponi questo slot a {name}', { name: firstWord(client.firstName) || who }),
    source,
  };
}

/** "costato · fineline" */
export function projectWhat(zones: readonly string[], style: string | null): string {
  return workInShort(zones, style) || translate('progetto in attesa');
}
