import { InjectionToken, inject } from '@angular/core';

/** One counter per app instance. Every server-side render has its own instance, so a page always gets the same ids. */
const COUNT = new InjectionToken<{ last: number }>('ids given out', { factory: () => ({ last: 0 }) });

/** Returns an element id that is unique on the page. Must be called in an injection context. */
export function uniqueId(name: string): string {
  return `vl-${name}-${++inject(COUNT).last}`;
}
