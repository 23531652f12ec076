import { Injectable, computed, inject, signal } from '@angular/core';
import { NavigationStart, Router } from '@angular/router';
import { isUrlSync } from './url-sync.ts';

/** The open sheets, newest last, so that "back" can close the top one. A navigation closes them all. */
@Injectable({ providedIn: 'root' })
export class SheetRegistry {
  readonly isOpen = computed(() => this.sheets().length > 0);

  private readonly sheets = signal<readonly { readonly close: () => void }[]>([]);

  constructor() {
    const router = inject(Router);
    router.events.subscribe((event) => {
      if (event instanceof NavigationStart && !isUrlSync(router)) this.closeAll();
    });
  }

  /** Adds an open sheet. Returns a function that removes it. */
  register(close: () => void): () => void {
    const sheet = { close };
    this.sheets.update((sheets) => [...sheets, sheet]);
    return () => this.sheets.update((sheets) => sheets.filter((other) => other !== sheet));
  }

  /**
   * Asks the top sheet to close, which it may refuse while it is sending something. Returns false if no sheet
   * is open.
   */
  closeTop(): boolean {
    const top = this.sheets().at(-1);
    top?.close();
    return top !== undefined;
  }

  closeAll(): void {
    const open = this.sheets();
    if (open.length === 0) return;
    this.sheets.set([]);
    for (const sheet of open.toReversed()) sheet.close();
  }
}
