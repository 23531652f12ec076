import type { MissingItem } from '../../contract/shared.ts';
import { isZonePair } from '../../src/app/domain/body-map.ts';
import type { ProjectRow } from './access.ts';

type Answers = Pick<ProjectRow, 'entryMode' | 'zoneSlugs' | 'sizeScope' | 'radiusKm' | 'timeWindow'>;

/** What the project lacks before it can be sent, in the order in which a client is asked for it. */
export function missingItems(answers: Answers): MissingItem[] {
  const { entryMode, zoneSlugs, sizeScope, radiusKm, timeWindow } = answers;
  // The left arm and the right one are one tattoo unless the client says otherwise.
  const isOneTattoo =
    zoneSlugs.length < 2 || (zoneSlugs.length === 2 && isZonePair(zoneSlugs[0], zoneSlugs[1]));
  const missing: [MissingItem, boolean][] = [
    ['ZONE', !zoneSlugs.length],
    ['SCOPE', !sizeScope && !isOneTattoo],
    ['TRAVEL', entryMode === 'DISCOVERY' && radiusKm === null],
    ['TIMING', entryMode === 'FLASH' && !timeWindow],
  ];
  return missing.filter(([, isMissing]) => isMissing).map(([item]) => item);
}
