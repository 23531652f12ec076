import type { Brief } from '../../../../contract/projects.ts';
import {
  budgetBandLabel,
  preferredTimesText,
  timeWindowLabel,
  travelRadiusLabel,
} from '../../domain/brief-labels.ts';
import { formatMoneyRange } from '../../domain/money.ts';
import { capitalizeFirst, DOT_SEPARATOR, joinParts } from '../../domain/short-texts.ts';
import { moodLabel, styleLabel } from '../../domain/stored-names.ts';
import { msg, translate } from '../../domain/translate.ts';
import type { KeyValueRow } from '../../ui/key-values.ts';
import { answersFromProject } from './brief-answers.ts';
import { zonesText } from '../../domain/project-texts.ts';
import { picturesText, sizesText } from './summary-rows.ts';

/** A sent brief in full, as the client, the artist and the studio read it. */
export function briefRows(brief: Brief): KeyValueRow[] {
  const { references, hasExistingTattoo } = brief;
  const rows: [key: string, value: string | null | undefined][] = [
    [msg('ZONA'), zonesAndSizes(brief) || translate('Non specificata')],
    [msg('STILE'), stylesText(brief) || translate('Non specificato')],
    [msg('ATMOSFERA'), brief.moods.map(moodLabel).join(DOT_SEPARATOR)],
    [msg('BUDGET'), budgetText(brief) || translate('Da valutare')],
    [msg('QUANDO'), whenText(brief)],
    [msg('DISTANZA'), brief.entryMode === 'DISCOVERY' ? travelRadiusLabel(brief.radiusKm) : null],
    [msg('PROGETTO'), brief.conceptText?.trim()],
    [msg('REFERENCE'), references.length ? picturesText(references.length) : null],
    [msg('NOTE'), brief.notes?.trim()],
    [msg('COPERTURA'), hasExistingTattoo == null ? null : coverUpText(hasExistingTattoo)],
  ];
  return rows.flatMap(([key, value]) => (value ? { key: translate(key), value } : []));
}

function zonesAndSizes(brief: Brief): string {
  return joinParts(zonesText(brief.zones), sizesText(answersFromProject(brief)));
}

function stylesText({ styles, styleUnsure }: Brief): string {
  return styleUnsure ? '' : styles.map(styleLabel).join(DOT_SEPARATOR);
}

function budgetText({ budgetBand, budget }: Brief): string {
  if (budgetBand === 'UNKNOWN') return '';
  const range = formatMoneyRange(budget?.minCents, budget?.maxCents, true);
  return budgetBandLabel(budgetBand) ?? capitalizeFirst(range);
}

function whenText(brief: Brief): string {
  const { timeWindow, prefDays, prefTime } = answersFromProject(brief);
  return joinParts(
    timeWindowLabel(timeWindow) ?? translate('Nessuna fretta'),
    preferredTimesText(prefDays, prefTime),
  );
}

function coverUpText(hasTattoo: boolean): string {
  return hasTattoo
    ? translate('Tatuaggio già presente nella zona')
    : translate('Nessun tatuaggio nella zona');
}
