import { ElementRef, afterNextRender, inject } from '@angular/core';

/**
 * Preloads the code of the artist page once the pointer is over the current page. That is early enough for a
 * tap, and saves the download for visitors who only read. Must be called in an injection context.
 */
export function fetchArtistPageAhead(): void {
  const page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  const fetchScripts = () =>
    // Ignore errors: the tap itself will report a missing connection.
    void Promise.all([import('./artist.ts'), import('./artist-profile.ts')]).catch(() => undefined);
  afterNextRender(() => page.addEventListener('pointerover', fetchScripts, { once: true }));
}
