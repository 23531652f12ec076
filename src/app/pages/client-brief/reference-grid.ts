import { MAX_REFERENCES } from '../../../../contract/limits.ts';
import type { ProjectReference } from '../../../../contract/projects.ts';

/**
 * Slots for reference images: a single large one at first, and a grid of small ones if the client wants more.
 */
export interface ReferenceGrid {
  readonly mode: 'single' | 'grid';
  readonly tiles: readonly (ProjectReference | null)[];
  readonly canAdd: boolean;
}

/** `slots` is the number of slots that the client has opened, or null if none. */
export function referenceGrid(slots: number | null, references: readonly ProjectReference[]): ReferenceGrid {
  const images = references.filter(({ kind }) => kind === 'REFERENCE');
  if (slots === null && images.length < 2) {
    return { mode: 'single', tiles: [images[0] ?? null], canAdd: false };
  }
  const count = Math.min(MAX_REFERENCES, usedSlots(slots, images.length));
  return {
    mode: 'grid',
    tiles: Array.from({ length: count }, (_, index) => images[index] ?? null),
    canAdd: count < MAX_REFERENCES,
  };
}

export function grownReferenceSlots(slots: number | null, pictureCount: number): number {
  return Math.min(MAX_REFERENCES, usedSlots(slots, pictureCount) + 1);
}

function usedSlots(slots: number | null, pictureCount: number): number {
  return Math.max(slots ?? 1, pictureCount);
}
