import { BRIEF_TEXT_MAX, BRIEF_TITLE_MAX } from '../../../../contract/limits.ts';
import type {
  BriefText,
  DraftPatch,
  Project,
  ProjectReference,
  RadiusKm,
} from '../../../../contract/projects.ts';
import type { BudgetBand, DayPart, TimeWindow, Weekday } from '../../../../contract/shared.ts';
import { offeredWindow } from '../../domain/brief/brief-options.ts';
import type { SizeRange } from '../../domain/catalog/zone-sizes.ts';
import type { BriefSource } from './brief-target.ts';
import {
  type BriefSizes,
  chosenSizeCm,
  projectSizeCm,
  separateSizes,
  storedSizes,
} from '../../domain/brief/brief-sizes.ts';

/** The client's answers so far. Immutable: every change creates a new object. */
export interface BriefAnswers extends BriefSizes {
  readonly styleSlugs: readonly string[];
  /** The client isn't sure about the style. */
  readonly styleUnsure: boolean;
  readonly moodSlugs: readonly string[];
  readonly budgetBand: BudgetBand | null;
  readonly timeWindow: TimeWindow | null;
  readonly prefDays: readonly Weekday[];
  readonly prefTime: DayPart | null;
  readonly radiusKm: RadiusKm | null;
  /** Null if the question hasn't been answered. */
  readonly hasExistingTattoo: boolean | null;
  readonly conceptText: string;
  readonly notes: string;
  readonly references: readonly ProjectReference[];
  readonly title: string;
}

export const MAX_MOODS_PER_FAMILY = 2;

export function emptyAnswers(): BriefAnswers {
  return {
    zoneSlugs: [],
    sizeScope: null,
    sizeCm: null,
    hasFixedSize: false,
    sizeRange: null,
    sizeByZone: {},
    styleSlugs: [],
    styleUnsure: false,
    moodSlugs: [],
    budgetBand: null,
    timeWindow: null,
    prefDays: [],
    prefTime: null,
    radiusKm: null,
    hasExistingTattoo: null,
    conceptText: '',
    notes: '',
    references: [],
    title: '',
  };
}

/** Fields of a draft that aren't answers: where the brief was started, and whom it is for. */
type Entry = 'from' | 'origin' | 'entryMode' | 'sourceWantedId' | 'sourceFlashId' | `target${string}`;

/**
 * Answers that the server stores under the same name. The others exist only on this device, or are saved with
 * separate requests.
 */
export type StoredField =
  Exclude<keyof BriefAnswers, 'hasFixedSize' | 'sizeRange' | 'references'> | Exclude<keyof DraftPatch, Entry>;

/** Maximum lengths of the free texts. `mergedAnswers` keeps both versions of these fields. */
export const TEXT_MAX: Readonly<Record<BriefText, number>> = {
  conceptText: BRIEF_TEXT_MAX,
  notes: BRIEF_TEXT_MAX,
};
export const BRIEF_TEXTS = Object.keys(TEXT_MAX) as BriefText[];

export function hasAnyAnswer(answers: BriefAnswers): boolean {
  const [patch, nothing] = [answers, emptyAnswers()].map((each) => JSON.stringify(draftPatch(each)));
  return patch !== nothing || answers.references.length > 0;
}

/**
 * `known` are the answers that this device last loaded or saved. They tell a chosen size from a default one.
 */
export function answersFromProject(brief: Project, known?: BriefAnswers): BriefAnswers {
  const sizes = { ...storedSizes(brief), sizeRange: brief.source && askedSizes(brief.source) };
  return {
    ...sizes,
    sizeCm: chosenSizeCm(sizes, known),
    styleSlugs: slugsOf(brief.styles),
    styleUnsure: brief.styleUnsure,
    moodSlugs: slugsOf(brief.moods),
    budgetBand: brief.budgetBand,
    timeWindow: offeredWindow(brief.timeWindow),
    prefDays: [...brief.prefDays],
    prefTime: brief.prefTime,
    radiusKm: brief.radiusKm,
    hasExistingTattoo: brief.hasExistingTattoo,
    conceptText: brief.conceptText ?? '',
    notes: brief.notes ?? '',
    references: brief.references.map(({ id, url, name, kind }) => ({ id, url, name, kind })),
    title: brief.title ?? '',
  };
}

/** Returns the size range that a wanted post asks for. Null for a flash design, which has a fixed size. */
export function askedSizes({ kind, sizeMinCm, sizeMaxCm }: BriefSource): SizeRange | null {
  return kind === 'WANTED' ? { sizeMinCm, sizeMaxCm } : null;
}

/**
 * Returns the answers as they are saved. Images aren't included, because they are saved with separate
 * requests.
 */
export function draftPatch(answers: BriefAnswers): Required<Pick<DraftPatch, StoredField>> {
  const { zoneSlugs, styleUnsure, styleSlugs } = answers;
  return {
    zoneSlugs: [...zoneSlugs],
    sizeScope: answers.sizeScope,
    sizeCm: projectSizeCm(answers),
    sizeByZone: separateSizes(answers),
    styleSlugs: styleUnsure ? [] : [...styleSlugs],
    styleUnsure,
    moodSlugs: [...answers.moodSlugs],
    budgetBand: answers.budgetBand,
    timeWindow: answers.timeWindow,
    prefDays: [...answers.prefDays],
    prefTime: answers.prefTime,
    radiusKm: answers.radiusKm,
    hasExistingTattoo: answers.hasExistingTattoo,
    conceptText: answers.conceptText.trim() || null,
    notes: answers.notes.trim() || null,
    title: answers.title.trim().slice(0, BRIEF_TITLE_MAX) || null,
  };
}

function slugsOf(items: readonly { readonly slug: string }[]): string[] {
  return items.map(({ slug }) => slug);
}
