import type { HttpInterceptorFn } from '@angular/common/http';
import { Injectable, inject } from '@angular/core';
import { finalize } from 'rxjs';
import { FRESH_MS } from './keep-fresh.ts';
import { AuthService } from './session/auth.ts';

interface Shown {
  readonly answer: unknown;
  readonly at: number;
}

/**
 * What pages have read, so that whoever goes back and forth between them finds it there while it is read anew. Whatever is
 * written may have changed any of it.
 */
@Injectable({ providedIn: 'root' })
export class LastShown {
  private answers = new Map<string, Shown>();

  constructor() {
    inject(AuthService).events.subscribe(() => this.forget());
  }

  /** Undefined for what is older than on a page that was left open. Whoever gives the name knows what bears it. */
  find<T>(name: string): T | undefined {
    const shown = this.answers.get(name);
    return shown && Date.now() - shown.at < FRESH_MS ? (shown.answer as T) : undefined;
  }

  /** Takes an answer that is still on its way. By then it may no longer count. */
  keeper(name: string): (answer: unknown) => void {
    const { answers } = this;
    return (answer) => answers.set(name, { answer, at: Date.now() });
  }

  forget(): void {
    this.answers = new Map();
  }
}

export const forgetShownInterceptor: HttpInterceptorFn = (request, next) => {
  if (['GET', 'HEAD'].includes(request.method)) return next(request);
  const shown = inject(LastShown);
  shown.forget();
  return next(request).pipe(finalize(() => shown.forget()));
};
