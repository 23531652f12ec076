import type { Brief } from '../../../../contract/projects.ts';
import { budgetBandLabel, preferredTimesText, timeWindowLabel, travelRadiusLabel } from './brief-labels.ts';
import { formatMoneyRange } from '../money.ts';
import { capitalizeFirst, DOT_SEPARATOR, joinParts } from '../short-texts.ts';
import { moodLabel, styleLabel } from './stored-names.ts';
import { msg, translate } from '../translate.ts';
import { sizesText, storedSizes } from './brief-sizes.ts';
import { picturesText, zonesText } from './project-texts.ts';

interface BriefRow {
  /** Label in capital letters. */
  readonly key: string;
  readonly value: string;
}

/**
 * Label and value of each field, in display order. Null for fields without a row: they are shown with another field, or
 * not at all.
 */
const ROWS: Readonly<
  Record<keyof Brief, readonly [key: string, read: (brief: Brief) => string | null | undefined] | null>
> = {
  entryMode: null,
  title: null,
  zones: [msg('ZONA'), (brief) => zonesAndSizes(brief) || translate('Non specificata')],
  sizeScope: null,
  sizeCm: null,
  sizeByZone: null,
  styles: [msg('STILE'), (brief) => stylesText(brief) || translate('Non specificato')],
  styleUnsure: null,
  moods: [msg('ATMOSFERA'), ({ moods }) => moods.map(moodLabel).join(DOT_SEPARATOR)],
  budget: [msg('BUDGET'), (brief) => budgetText(brief) || translate('Da valutare')],
  budgetBand: null,
  timeWindow: [msg('QUANDO'), (brief) => whenText(brief)],
  prefDays: null,
  prefTime: null,
  radiusKm: [msg('DISTANZA'), ({ radiusKm }) => travelRadiusLabel(radiusKm)],
  conceptText: [msg('PROGETTO'), ({ conceptText }) => conceptText?.trim()],
  references: [
    msg('REFERENCE'),
    ({ references }) => (references.length ? picturesText(references.length) : null),
  ],
  notes: [msg('NOTE'), ({ notes }) => notes?.trim()],
  hasExistingTattoo: [
    msg('COPERTURA'),
    ({ hasExistingTattoo }) => (hasExistingTattoo == null ? null : coverUpText(hasExistingTattoo)),
  ],
};

/** All rows of a sent brief, as shown to the client, the artist and the studio. */
export function briefRows(brief: Brief): BriefRow[] {
  return Object.values(ROWS).flatMap((row) => {
    const [key, read] = row ?? [];
    const value = read?.(brief);
    return key && value ? { key: translate(key), value } : [];
  });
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
    timeWindowLabel(timeWindow) ?? translate('Nessuna fretta'),
    preferredTimesText(prefDays, prefTime),
  );
}

function coverUpText(isCoverUp: boolean): string {
  return isCoverUp ? translate('Cover-up') : translate('Nessun cover-up');
}
