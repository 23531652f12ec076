import type { ProjectReference } from '../../../../contract/projects.ts';
import {
  budgetBandLabel,
  moodSlugLabel,
  preferredTimesText,
  styleSlugLabel,
  timeWindowLabel,
  travelRadiusLabel,
  zoneListLabel,
} from '../../domain/brief-labels.ts';
import { sizesText } from '../../domain/brief-sizes.ts';
import { DOT_SEPARATOR, joinParts, truncate } from '../../domain/short-texts.ts';
import { msg, translate } from '../../domain/translate.ts';
import type { BriefAnswers } from './brief-answers.ts';
import { type BriefMode, type BriefStep, stepIndexOf } from './brief-steps.ts';

/** One answer in the last look before sending. */
export interface SummaryRow {
  readonly label: string;
  readonly value: string;
  /** Soft: nothing was said, and nothing needs to be. */
  readonly tone: 'normal' | 'soft' | 'missing';
  /** The step that changes it, or null. */
  readonly editStep: number | null;
  /** What takes the answer out, where this way doesn't ask for it: it may have been meant for somebody else. */
  readonly takenOut?: Partial<BriefAnswers>;
  /** Shown beside the answer, and in its place when nothing else was said. */
  readonly pictures?: readonly ProjectReference[];
}

interface RowOptions {
  readonly missing?: boolean;
  readonly soft?: boolean;
  readonly without?: Partial<BriefAnswers>;
}

const CONCEPT_LENGTH = 90;

/** Whatever is asked, and what was answered while the brief was meant for somebody else: it leaves as well. */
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
  // A post or a design brings its own.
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
