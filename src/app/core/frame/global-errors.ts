import { type DestroyRef, Injectable, computed, inject, signal, untracked } from '@angular/core';
import { NavigationStart, Router } from '@angular/router';
import { type MessageParams, msg, translate } from '../../domain/translate.ts';
import { OUTCOME_UNKNOWN_TEXT, errorText, httpStatus, isNoResponseError } from '../http/http.ts';
import { pathOf } from '../navigation/route-meta.ts';
import { isUrlSync } from '../navigation/url-sync.ts';
import { AuthService, USER_CHANGED } from '../session/auth.ts';

/** The user's action, in words that make sense on any page. */
export interface Task {
  /** Completes the sentence "Non siamo riusciti a …". */
  readonly task: string;
  readonly values?: MessageParams;
}

interface GlobalError {
  /** Returns the message in the current language. */
  readonly text: () => string;
  /** URL of the page on which the user can retry. Null if there is none. */
  readonly page: string | null;
  readonly toldAt: number;
  /** `AuthService.person` of the user to whom the message is shown. */
  readonly person: number;
}

/** Time that a user needs to read a message. Until then it stays, even on the next page. */
const READ_MS = 4_000;

/**
 * Shows errors in the app frame if the page or sheet that would have shown them is gone. `Mutation`,
 * `OptimisticUpdates`, `DeferredMutation` and `Uploads` report to it automatically.
 */
@Injectable({ providedIn: 'root' })
export class GlobalErrors {
  private readonly auth = inject(AuthService);
  private readonly router = inject(Router);
  private readonly failures = signal<readonly GlobalError[]>([]);

  /** The oldest message for the current user, or null. */
  readonly shown = computed(
    () => this.failures().find(({ person }) => person === this.auth.person()) ?? null,
  );

  constructor() {
    this.router.events.subscribe((event) => {
      const shown = this.shown();
      if (!shown || !(event instanceof NavigationStart) || isUrlSync(this.router)) return;
      if (Date.now() - shown.toldAt > READ_MS) this.forget(shown);
    });
  }

  url(): string {
    return this.router.url;
  }

  /**
   * Whether the user has left the page that `life` belongs to, or is leaving it now. An error shown on that
   * page would go unnoticed.
   */
  isLeft(life: DestroyRef): boolean {
    const next = this.router.currentNavigation()?.extractedUrl;
    return life.destroyed || (!!next && pathOf(this.router.serializeUrl(next)) !== pathOf(this.url()));
  }

  /** Shows a message. Returns a function that removes it once it no longer applies. */
  show(text: () => string, page: string | null = this.url()): () => void {
    const failure = { text, page, toldAt: Date.now(), person: untracked(this.auth.person) };
    this.failures.update((failures) => [...failures, failure]);
    return () => this.forget(failure);
  }

  /**
   * Reports that a task has failed, with the server's reason. If there was no response, says that the outcome
   * is unknown.
   */
  report({ task, values }: Task, error: unknown, page = this.url()): void {
    if (error === USER_CHANGED) return;
    const isRefused = httpStatus(error) !== null && !isNoResponseError(error);
    const text = isRefused ? msg('Non siamo riusciti a {task}.') : OUTCOME_UNKNOWN_TEXT;
    const reason = () => (isRefused ? errorText(error, '') : '');
    this.show(() => `${translate(text, { task: translate(task, values) })} ${reason()}`.trim(), page);
  }

  isElsewhere({ page }: GlobalError): boolean {
    return page !== null && page !== this.router.url;
  }

  /** Removes the message, and opens the page on which the user can retry. */
  close(failure: GlobalError): void {
    this.forget(failure);
    if (failure.page && this.isElsewhere(failure)) void this.router.navigateByUrl(failure.page);
  }

  private forget(failure: GlobalError): void {
    this.failures.update((failures) => failures.filter((other) => other !== failure));
  }
}
