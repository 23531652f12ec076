import { Injectable, inject } from '@angular/core';
import { merge } from 'rxjs';
import { FRESH_MS } from './keep-fresh.ts';
import { written } from './once-interceptor.ts';
import type { Remembered } from './reading.ts';
import { RefreshCoordinator } from './refresh-coordinator.ts';
import { AuthService } from './session/auth.ts';

interface Shown {
  readonly answer: unknown;
  readonly askedAt: number;
  /** Whatever is written later may have changed it. */
  readonly written: number;
}

/** What pages have read, so that whoever goes back and forth between them finds it there while it is read anew. */
@Injectable({ providedIn: 'root' })
export class LastShown {
  private readonly answers = new Map<string, Shown>();

  constructor() {
    // Whoever pulls the page down wants to see what is there by now.
    merge(inject(AuthService).events, inject(RefreshCoordinator).begun).subscribe(() => this.forget());
  }

  forget(): void {
    this.answers.clear();
  }

  /** Whoever gives the name knows what bears it. */
  of<T>(name: string): Remembered<T> {
    return {
      last: () => {
        const shown = this.answers.get(name);
        const isGood = shown?.written === written && Date.now() - shown.askedAt < FRESH_MS;
        return isGood ? (shown.answer as T) : undefined;
      },
      keeper: () => {
        const asked = { askedAt: Date.now(), written };
        return (answer) => this.answers.set(name, { ...asked, answer });
      },
    };
  }
}
