import { Injectable, inject } from '@angular/core';
import { merge } from 'rxjs';
import { writeCount } from '../http/idempotency-interceptor.ts';
import { RefreshCoordinator } from '../pull-to-refresh/refresh-coordinator.ts';
import { AuthService } from '../session/auth.ts';
import { MAX_AGE_MS } from './polling.ts';
import type { CachedResponse } from './server-resource.ts';

interface Shown {
  readonly answer: unknown;
  readonly askedAt: number;
  /** The write counter when the request was sent. If it has changed since, the response may be outdated. */
  readonly written: number;
}

/**
 * Cache for pages that users switch between: a page that is opened again shows its last response while it
 * reloads. Pass `of(…)` to a `ServerResource`.
 */
@Injectable({ providedIn: 'root' })
export class ResponseCache {
  private readonly answers = new Map<string, Shown>();

  constructor() {
    // Neither pull-to-refresh nor the next user may get cached data.
    merge(inject(AuthService).events, inject(RefreshCoordinator).begun).subscribe(() => this.forget());
  }

  forget(): void {
    this.answers.clear();
  }

  /** The type isn't checked, so each name must always stand for the same kind of response. */
  of<T>(name: string): CachedResponse<T> {
    return {
      last: () => {
        const shown = this.answers.get(name);
        const isGood = shown?.written === writeCount && Date.now() - shown.askedAt < MAX_AGE_MS;
        return isGood ? (shown.answer as T) : undefined;
      },
      keeper: () => {
        const asked = { askedAt: Date.now(), written: writeCount };
        return (answer) => this.answers.set(name, { ...asked, answer });
      },
    };
  }
}
