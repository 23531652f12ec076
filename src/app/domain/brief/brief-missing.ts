import type { EntryMode } from '../../../../contract/projects.ts';
import type { MissingItem, TimeWindow } from '../../../../contract/shared.ts';
import { scopeSettled, type ZoneScope } from './brief-sizes.ts';

/** Answers of a draft brief or of a stored project. */
interface Answers extends ZoneScope {
  readonly entryMode: EntryMode;
  readonly radiusKm: number | null;
  readonly timeWindow: TimeWindow | null;
}

/** Returns what a brief still needs before it can be sent, in the order of the form. */
export function missingItems(answers: Answers): MissingItem[] {
  const { entryMode, zoneSlugs, radiusKm, timeWindow } = answers;
  const items: [MissingItem, boolean][] = [
    ['ZONE', !zoneSlugs.length],
    ['SCOPE', !scopeSettled(answers)],
    ['TRAVEL', entryMode === 'DISCOVERY' && radiusKm === null],
    ['TIMING', entryMode === 'FLASH' && timeWindow === null],
  ];
  return items.flatMap(([item, isMissing]) => (isMissing ? item : []));
}
