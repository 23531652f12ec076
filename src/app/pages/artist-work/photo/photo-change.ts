import type { PortfolioItem, PortfolioPatch } from '../../../../../contract/artist-work.ts';
import { parseSizeCm, parseWhole } from '../work-fields.ts';

export const PHOTO_FACTS = ['healed', 'style', 'zone', 'sizeCm', 'hours'] as const;
export type PhotoFact = (typeof PHOTO_FACTS)[number];

/** A change of one detail, with the request body and the value to show until it is saved. */
export interface PhotoChange {
  readonly fact: PhotoFact;
  readonly patch: PortfolioPatch;
  readonly shown: Partial<Pick<PortfolioItem, PhotoFact>>;
}

/** Details that are typed instead of chosen. */
export type TypedFact = 'sizeCm' | 'hours';

/** Returns null for an empty field and undefined for an invalid number. */
export function parsePortfolioDetail(fact: TypedFact, text: string): number | null | undefined {
  if (!text.trim()) return null;
  return (fact === 'sizeCm' ? parseSizeCm(text) : parseWorkHours(text)) ?? undefined;
}

/** Parses hours, such as "3", "3 h" or "3 ore". */
function parseWorkHours(text: string): number | null {
  return parseWhole(text.trim().replace(/\s*(ore|ora|h)$/i, ''), 200);
}

/** Returns null if the text is invalid or the value hasn't changed. */
export function typedChange(item: PortfolioItem, fact: TypedFact, text: string): PhotoChange | null {
  const value = parsePortfolioDetail(fact, text);
  if (value === undefined || value === item[fact]) return null;
  const change = { [fact]: value };
  return { fact, patch: change, shown: change };
}
