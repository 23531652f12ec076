import type { HttpInterceptorFn } from '@angular/common/http';
import { DOCUMENT, Injectable, inject } from '@angular/core';
import { PlatformService } from '../device/platform.ts';

/**
 * Sends unsaved changes when the page is closed or left for another site. Use `add` to register changes that
 * are still unsent.
 */
@Injectable({ providedIn: 'root' })
export class UnloadQueue {
  private readonly unsent = new Set<() => void>();

  /** True while the page is closing: requests need `keepalive`, and their responses may never arrive. */
  isClosing = false;

  constructor() {
    const document = inject(DOCUMENT);
    const isPhone = inject(PlatformService).isTouchPrimary();
    document.defaultView?.addEventListener('pagehide', () => this.sendAll());
    // Phones suspend pages in the background, and may discard them without any further event.
    document.addEventListener('visibilitychange', () => {
      if (isPhone && document.visibilityState === 'hidden') this.sendAll();
    });
  }

  /**
   * Runs `send` when the page closes. Returns a function that cancels this. `send` must start its requests
   * synchronously.
   */
  add(send: () => void): () => void {
    this.unsent.add(send);
    return () => void this.unsent.delete(send);
  }

  private sendAll(): void {
    this.isClosing = true;
    for (const send of [...this.unsent]) send();
    this.isClosing = false;
  }
}

export const keepaliveInterceptor: HttpInterceptorFn = (request, next) =>
  next(inject(UnloadQueue).isClosing ? request.clone({ keepalive: true }) : request);
