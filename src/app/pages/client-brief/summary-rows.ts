import type { ProjectReference } from '../../../../contract/projects.ts';
import {
  budgetBandLabel,
  moodSlugLabel,
  preferredTimesText,
  styleSlugLabel,
  timeWindowLabel,
  travelRadiusLabel,
  zoneListLabel,
} from '../../domain/brief/brief-labels.ts';
import { sizesText } from '../../domain/brief/brief-sizes.ts';
import { DOT_SEPARATOR, joinParts, truncate } from '../../domain/short-texts.ts';
import { msg, translate } from '../../domain/translate.ts';
import type { BriefAnswers } from './brief-answers.ts';
import { type BriefMode, type BriefStep, stepIndexOf } from './brief-steps.ts';

/** One row of the review step before sending. */
export interface SummaryRow {
  readonly label: string;
  readonly value: string;
  /** `soft`: an optional question without an answer. */
  readonly tone: 'normal' | 'soft' | 'missing';
  /** Index of the step that changes the answer, or null. */
  readonly editStep: number | null;
  /**
   * Empty values that remove the answer if this kind of brief doesn't ask for it. It may have been meant for
   * another recipient.
   */
  readonly takenOut?: Partial<BriefAnswers>;
  /** Images shown next to the answer, or instead of it if there is no other answer. */
  readonly pictures?: readonly ProjectReference[];
}

interface RowOptions {
  readonly missing?: boolean;
  readonly soft?: boolean;
  readonly without?: Partial<BriefAnswers>;
}

const CONCEPT_LENGTH = 90;

/**
 * Returns a row for each question of this kind of brief, and for answers that were given for another
 * recipient: they are sent too.
 */
export function briefSummaryRows(mode: BriefMode, answers: BriefAnswers, targetName: string): SummaryRow[] {
  const row = (
    label: string,
    value: string,
    steps: readonly BriefStep[],
    { missing = false, soft = false, without }: RowOptions = {},
  ): SummaryRow => {
    const step = stepIndexOf(mode, ...steps);
    return {
      label: translate(label),
      value,
      tone: missing ? 'missing' : soft ? 'soft' : 'normal',
      ...(step < 0 ? { editStep: null, takenOut: without } : { editStep: step }),
    };
  };
  const has = (...steps: BriefStep[]) => stepIndexOf(mode, ...steps) >= 0;
  const { zoneSlugs, styleSlugs, moodSlugs, budgetBand, timeWindow, radiusKm, conceptText } = answers;
  const isFlash = mode === 'flash';
  // A wanted post or flash design already determines the styles.
  const withoutStyle = isFlash || mode === 'wanted' ? undefined : { styleSlugs: [], moodSlugs: [] };
  const hasBudget = budgetBand !== null && budgetBand !== 'UNKNOWN';
  const hasConcept = conceptText.trim() !== '';
  const extras = extrasText(answers);

  const rows = [
    mode !== 'discovery' && row(msg('A CHI VA'), targetName, []),
    row(msg('ZONA'), zoneText(answers), ['zone'], { missing: !zoneSlugs.length }),
    (has('style') || styleSlugs.length + moodSlugs.length > 0) &&
      row(msg('STILE'), styleText(answers), ['style'], { soft: !styleSlugs.length, without: withoutStyle }),
    (has('budget', 'budget_timing') || hasBudget) &&
      row(
        msg('LA TUA FASCIA'),
        (hasBudget && budgetBandLabel(budgetBand)) || translate('Da valutare'),
        ['budget', 'budget_timing'],
        { soft: !hasBudget, without: { budgetBand: null } },
      ),
    row(msg('QUANDO'), whenText(answers, isFlash), ['timing', 'budget_timing'], {
      missing: isFlash && !timeWindow,
      soft: !timeWindow,
    }),
    (has('travel') || radiusKm !== null) &&
      row(msg('DISTANZA'), travelRadiusLabel(radiusKm) ?? translate('Da scegliere'), ['travel'], {
        missing: radiusKm === null,
        without: { radiusKm: null },
      }),
    (has('concept') || hasConcept) &&
      row(
        msg('PROGETTO'),
        hasConcept ? truncate(conceptText.trim(), CONCEPT_LENGTH) : translate('Non descritto'),
        ['concept'],
        { soft: !hasConcept, without: { conceptText: '' } },
      ),
    {
      ...row(msg('REFERENCE'), extras || translate('Niente aggiunto'), ['refs'], { soft: !extras }),
      pictures: answers.references,
    },
  ];
  return rows.filter((shown) => shown !== false);
}

/** "Avambraccio sx · 22 cm" */
function zoneText(answers: BriefAnswers): string {
  if (!answers.zoneSlugs.length) return translate('Da scegliere');
  return joinParts(zoneListLabel(answers.zoneSlugs), sizesText(answers));
}

function styleText({ styleSlugs, styleUnsure, moodSlugs }: BriefAnswers): string {
  const styles = styleUnsure ? [] : styleSlugs.map(styleSlugLabel);
  return [styles.length ? styles : [translate('Non specificato')], moodSlugs.map(moodSlugLabel)]
    .filter((labels) => labels.length)
    .map((labels) => labels.join(DOT_SEPARATOR))
    .join(' / ');
}

function whenText({ timeWindow, prefDays, prefTime }: BriefAnswers, isFlash: boolean): string {
  const open = isFlash ? translate('Da scegliere') : translate('Nessuna fretta');
  return joinParts(timeWindowLabel(timeWindow) ?? open, preferredTimesText(prefDays, prefTime));
}

function extrasText({ notes, hasExistingTattoo }: BriefAnswers): string {
  return joinParts(
    notes.trim() ? translate('Note aggiunte') : '',
    hasExistingTattoo ? translate('Cover-up') : '',
    hasExistingTattoo === false ? translate('Nessun cover-up') : '',
  );
}
