import type { HttpInterceptorFn } from '@angular/common/http';
import { DOCUMENT, Injectable, inject } from '@angular/core';
import { PlatformService } from './platform.ts';

/** The last moment in which a page can send something: it is being closed, or left for another site. */
@Injectable({ providedIn: 'root' })
export class ClosingPage {
  private readonly unsent = new Set<() => void>();
  private isSending = false;

  /** What is sent now outlives the page, and nobody may hear what becomes of it. */
  get isNow(): boolean {
    return this.isSending;
  }

  constructor() {
    const document = inject(DOCUMENT);
    const isPhone = inject(PlatformService).isTouchPrimary();
    document.defaultView?.addEventListener('pagehide', () => this.sendAll());
    // A phone stops a page that isn't in front, and may throw it out without another word.
    document.addEventListener('visibilitychange', () => {
      if (isPhone && document.visibilityState === 'hidden') this.sendAll();
    });
  }

  /** `send` runs then, unless it is called off by what this answers. It has no time to wait for anything. */
  add(send: () => void): () => void {
    this.unsent.add(send);
    return () => void this.unsent.delete(send);
  }

  private sendAll(): void {
    this.isSending = true;
    for (const send of [...this.unsent]) send();
    this.isSending = false;
  }
}

export const keepaliveInterceptor: HttpInterceptorFn = (request, next) =>
  next(inject(ClosingPage).isNow ? request.clone({ keepalive: true }) : request);
