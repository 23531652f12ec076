import type { PortfolioItem, PortfolioPatch } from '../../../../../contract/artist-work.ts';
import { parseSizeCm, parseWhole } from '../work-fields.ts';

/** What can be noted about a photo. */
export const PHOTO_FACTS = ['healed', 'style', 'zone', 'sizeCm', 'hours'] as const;
export type PhotoFact = (typeof PHOTO_FACTS)[number];

/** One fact: as it is sent, and as it shows meanwhile. */
export interface PhotoChange {
  readonly fact: PhotoFact;
  readonly patch: PortfolioPatch;
  readonly shown: Partial<Pick<PortfolioItem, PhotoFact>>;
}

/** The facts that are typed. */
export type TypedFact = 'sizeCm' | 'hours';

/** Null for an empty field, undefined for what is no number. */
export function parsePortfolioDetail(fact: TypedFact, text: string): number | null | undefined {
  if (!text.trim()) return null;
  return (fact === 'sizeCm' ? parseSizeCm(text) : parseWorkHours(text)) ?? undefined;
}

/** "3", "3 h", "3 ore" */
function parseWorkHours(text: string): number | null {
  return parseWhole(text.trim().replace(/\s*(ore|ora|h)$/i, ''), 200);
}

/** Nothing to send for what is wrong or hasn't changed. */
export function typedChange(item: PortfolioItem, fact: TypedFact, text: string): PhotoChange | null {
  const value = parsePortfolioDetail(fact, text);
  if (value === undefined || value === item[fact]) return null;
  const change = { [fact]: value };
  return { fact, patch: change, shown: change };
}
