/**
 * Functions that apply the client's changes to the answers of a brief. If a change isn't possible, they
 * return the same object, so that the store has nothing to save.
 */
import { BRIEF_TITLE_MAX, MAX_STYLES } from '../../../../contract/limits.ts';
import type { BriefText, SizeScope } from '../../../../contract/projects.ts';
import type { Weekday } from '../../../../contract/shared.ts';
import { zoneBySlug } from '../../domain/catalog/body-map.ts';
import { moodBySlug } from '../../domain/catalog/moods.ts';
import { type BriefAnswers, MAX_MOODS_PER_FAMILY, TEXT_MAX } from './brief-answers.ts';

/**
 * Selects or deselects a zone. Within a region, the client can choose either the whole region or parts of it.
 */
export function withZonePicked(answers: BriefAnswers, slug: string, regionId: string): BriefAnswers {
  const { zoneSlugs } = answers;
  if (zoneSlugs.includes(slug)) return withoutZone(answers, slug);
  const takesWhole = isWhole(slug);
  const kept = zoneSlugs.filter((other) => {
    const isNeighbour = zoneBySlug(other)?.regionIds.includes(regionId);
    return !isNeighbour || (!takesWhole && !isWhole(other));
  });
  return { ...answers, zoneSlugs: [...kept, slug] };
}

export function withOnlyZone(answers: BriefAnswers, slug: string): BriefAnswers {
  return { ...answers, zoneSlugs: [slug] };
}

export function withoutZone(answers: BriefAnswers, slug: string): BriefAnswers {
  return { ...answers, zoneSlugs: without(answers.zoneSlugs, slug) };
}

export function withoutZones(answers: BriefAnswers): BriefAnswers {
  return { ...answers, zoneSlugs: [] };
}

function isWhole(slug: string): boolean {
  return zoneBySlug(slug)?.wholeRegion ?? false;
}

export function withScope(answers: BriefAnswers, sizeScope: SizeScope): BriefAnswers {
  return { ...answers, sizeScope };
}

export function withSize(answers: BriefAnswers, cm: number): BriefAnswers {
  return Number.isFinite(cm) ? { ...answers, sizeCm: Math.round(cm) } : answers;
}

export function withZoneSize(answers: BriefAnswers, slug: string, cm: number): BriefAnswers {
  if (!Number.isFinite(cm)) return answers;
  return { ...answers, sizeByZone: { ...answers.sizeByZone, [slug]: Math.round(cm) } };
}

/**
 * Lifts the size limits of a flash design or a wanted post. For a design, also removes `sizeScope`: a design
 * is always a single tattoo, but other briefs ask the client.
 */
export function withoutSource(answers: BriefAnswers): BriefAnswers {
  const open = answers.sizeRange ? { ...answers, sizeRange: null } : answers;
  return open.hasFixedSize ? { ...open, hasFixedSize: false, sizeScope: null } : open;
}

export function withStyleToggled(answers: BriefAnswers, slug: string): BriefAnswers {
  const { styleSlugs } = answers;
  if (styleSlugs.includes(slug)) return { ...answers, styleSlugs: without(styleSlugs, slug) };
  if (styleSlugs.length >= MAX_STYLES) return answers;
  return { ...answers, styleSlugs: [...styleSlugs, slug], styleUnsure: false };
}

export function withUnsureToggled(answers: BriefAnswers): BriefAnswers {
  return answers.styleUnsure
    ? { ...answers, styleUnsure: false }
    : { ...answers, styleUnsure: true, styleSlugs: [] };
}

export function withMoodToggled(answers: BriefAnswers, slug: string): BriefAnswers {
  const { moodSlugs } = answers;
  if (moodSlugs.includes(slug)) return { ...answers, moodSlugs: without(moodSlugs, slug) };
  return isMoodFamilyFull(moodSlugs, moodBySlug(slug)?.familyId)
    ? answers
    : { ...answers, moodSlugs: [...moodSlugs, slug] };
}

export function isMoodFamilyFull(moodSlugs: readonly string[], familyId: string | undefined): boolean {
  return moodSlugs.filter((slug) => moodBySlug(slug)?.familyId === familyId).length >= MAX_MOODS_PER_FAMILY;
}

export function withDayToggled(answers: BriefAnswers, day: Weekday): BriefAnswers {
  const { prefDays } = answers;
  return { ...answers, prefDays: prefDays.includes(day) ? without(prefDays, day) : [...prefDays, day] };
}

/** Also removes the photo of the zone if there is no existing tattoo. */
export function withExistingTattoo(answers: BriefAnswers, hasExistingTattoo: boolean | null): BriefAnswers {
  const references =
    hasExistingTattoo === false
      ? answers.references.filter(({ kind }) => kind !== 'ZONE_PHOTO')
      : answers.references;
  return { ...answers, hasExistingTattoo, references };
}

export function withoutReference(answers: BriefAnswers, id: string): BriefAnswers {
  const references = answers.references.filter((image) => image.id !== id);
  return { ...answers, references };
}

export function withText(answers: BriefAnswers, field: BriefText, text: string): BriefAnswers {
  return { ...answers, [field]: text.slice(0, TEXT_MAX[field]) };
}

export function withTitle(answers: BriefAnswers, text: string): BriefAnswers {
  const title = text.slice(0, BRIEF_TITLE_MAX);
  return title === answers.title ? answers : { ...answers, title };
}

function without<T>(items: readonly T[], item: T): T[] {
  return items.filter((other) => other !== item);
}
