import { ElementRef, afterNextRender, inject } from '@angular/core';

/**
 * Fetches what an artist's page is made of once a finger or the mouse is on the page that is being created: sooner
 * than the tap that needs it, and not for those who only look.
 */
export function fetchArtistPageAhead(): void {
  const page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  const fetchScripts = () =>
    // Whoever taps without a connection hears of it then.
    void Promise.all([import('./artist.ts'), import('./artist-profile.ts')]).catch(() => undefined);
  afterNextRender(() => page.addEventListener('pointerover', fetchScripts, { once: true }));
}
