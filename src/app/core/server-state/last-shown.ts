import { Injectable, inject } from '@angular/core';
import { merge } from 'rxjs';
import { written } from '../http/once-interceptor.ts';
import { RefreshCoordinator } from '../pull-to-refresh/refresh-coordinator.ts';
import { AuthService } from '../session/auth.ts';
import { FRESH_MS } from './keep-fresh.ts';
import type { Remembered } from './reading.ts';

interface Shown {
  readonly answer: unknown;
  readonly askedAt: number;
  /** The write counter when the request was sent. If it has changed since, the response may be outdated. */
  readonly written: number;
}

/**
 * Cache for pages that users switch between: a page that is opened again shows its last response while it
 * reloads. Pass `of(…)` to a `Reading`.
 */
@Injectable({ providedIn: 'root' })
export class LastShown {
  private readonly answers = new Map<string, Shown>();

  constructor() {
    // Pull-to-refresh must not show cached data.
    merge(inject(AuthService).events, inject(RefreshCoordinator).begun).subscribe(() => this.forget());
  }

  forget(): void {
    this.answers.clear();
  }

  /** The type isn't checked, so each name must always stand for the same kind of response. */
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
