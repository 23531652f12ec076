import type { Brief } from '../../../contract/projects.ts';
import { budgetBandLabel, preferredTimesText, timeWindowLabel, travelRadiusLabel } from './brief-labels.ts';
import { formatMoneyRange } from './money.ts';
import { capitalizeFirst, DOT_SEPARATOR, joinParts } from './short-texts.ts';
import { moodLabel, styleLabel } from './stored-names.ts';
import { msg, translate } from './translate.ts';
import { offeredWindow } from './brief-options.ts';
import { sizesText, storedSizes } from './brief-sizes.ts';
import { picturesText, zonesText } from './project-texts.ts';

interface BriefRow {
  /** In capital letters. */
  readonly key: string;
  readonly value: string;
}

/** A sent brief in full, as the client, the artist and the studio read it. */
export function briefRows(brief: Brief): BriefRow[] {
  const { references, hasExistingTattoo } = brief;
  const rows: [key: string, value: string | null | undefined][] = [
    [msg('ZONA'), zonesAndSizes(brief) || translate('Non specificata')],
    [msg('STILE'), stylesText(brief) || translate('Non specificato')],
    [msg('ATMOSFERA'), brief.moods.map(moodLabel).join(DOT_SEPARATOR)],
    [msg('BUDGET'), budgetText(brief) || translate('Da valutare')],
    [msg('QUANDO'), whenText(brief)],
    [msg('DISTANZA'), travelRadiusLabel(brief.radiusKm)],
    [msg('PROGETTO'), brief.conceptText?.trim()],
    [msg('REFERENCE'), references.length ? picturesText(references.length) : null],
    [msg('NOTE'), brief.notes?.trim()],
    [msg('COPERTURA'), hasExistingTattoo == null ? null : coverUpText(hasExistingTattoo)],
  ];
  return rows.flatMap(([key, value]) => (value ? { key: translate(key), value } : []));
}

function zonesAndSizes(brief: Brief): string {
  return joinParts(zonesText(brief.zones), sizesText(storedSizes(brief)));
}

function stylesText({ styles, styleUnsure }: Brief): string {
  return styleUnsure ? '' : styles.map(styleLabel).join(DOT_SEPARATOR);
}

function budgetText({ budgetBand, budget }: Brief): string {
  if (budgetBand === 'UNKNOWN') return '';
  const range = formatMoneyRange(budget?.minCents, budget?.maxCents, true);
  return budgetBandLabel(budgetBand) ?? capitalizeFirst(range);
}

function whenText({ timeWindow, prefDays, prefTime }: Brief): string {
  return joinParts(
    timeWindowLabel(offeredWindow(timeWindow)) ?? translate('Nessuna fretta'),
    preferredTimesText(prefDays, prefTime),
  );
}

function coverUpText(isCoverUp: boolean): string {
  return isCoverUp ? translate('Cover-up') : translate('Nessun cover-up');
}
