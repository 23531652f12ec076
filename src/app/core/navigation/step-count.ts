import type { Location } from '@angular/common';

/** In the state of an entry of the history: how many entries its page has made before and with it. */
export const STEP_COUNT_KEY = 'vlSteps';

/** How many entries of the browser's history lie between here and the page's first one. */
export function stepCount(location: Location): number {
  const state = location.getState() as Readonly<Record<string, unknown>> | null;
  const count = state?.[STEP_COUNT_KEY];
  return typeof count === 'number' ? count : 0;
}
