import type { Location } from '@angular/common';

/** Key in the history state: how many entries the page has added, including this one. */
export const STEP_COUNT_KEY = 'vlSteps';

/** Returns how many history entries the current one is away from the page's first. */
export function stepCount(location: Location): number {
  const state = location.getState() as Readonly<Record<string, unknown>> | null;
  const count = state?.[STEP_COUNT_KEY];
  return typeof count === 'number' ? count : 0;
}
