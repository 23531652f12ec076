import { InjectionToken, inject } from '@angular/core';

/** One count per application. A rendered request is an application too, so a page always gets the same ids. */
const COUNT = new InjectionToken<{ last: number }>('ids given out', { factory: () => ({ last: 0 }) });

/** An element id that no other element has. Call it while a widget or page is created. */
export function uniqueId(name: string): string {
  return `vl-${name}-${++inject(COUNT).last}`;
}
