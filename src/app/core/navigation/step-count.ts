import type { Location } from '@angular/common';

/** Key in the history state: how many entries the page has added, including this one. */
export const STEP_COUNT_KEY = 'vlSteps';

/** Returns how many entries the page has added to the history, up to the current one. */
export function stepCount(location: Location): number {
  const state = location.getState() as Readonly<Record<string, unknown>> | null;
  const count = state?.[STEP_COUNT_KEY];
  return typeof count === 'number' ? count : 0;
}
