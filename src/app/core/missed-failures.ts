import { type DestroyRef, Injectable, computed, inject, signal, untracked } from '@angular/core';
import { NavigationStart, Router } from '@angular/router';
import { type MessageParams, msg, translate } from '../domain/translate.ts';
import { MAYBE_DONE, errorText, httpStatus, isUnansweredError } from './http.ts';
import { isNote } from './navigation/note-navigation.ts';
import { pathOf } from './route-meta.ts';
import { AuthService, SENDER_LEFT } from './session/auth.ts';

/** What somebody was about to have done, in words that are true on every page. */
export interface Task {
  /** Goes on after "Non siamo riusciti a …". */
  readonly task: string;
  readonly values?: MessageParams;
}

interface MissedFailure {
  /** In the language that is shown now. */
  readonly text: () => string;
  /** Where it can be tried again, if it can. */
  readonly page: string | null;
  readonly toldAt: number;
  /** Nobody else reads it. */
  readonly person: number;
}

/** So long somebody needs to read one, also on the way to another page. */
const READ_MS = 4_000;

/** What came to nothing once its page, or the sheet that would have said so, was gone: the frame says it. */
@Injectable({ providedIn: 'root' })
export class MissedFailures {
  private readonly auth = inject(AuthService);
  private readonly router = inject(Router);
  private readonly failures = signal<readonly MissedFailure[]>([]);

  /** One at a time, the oldest first. */
  readonly shown = computed(
    () => this.failures().find(({ person }) => person === this.auth.person()) ?? null,
  );

  constructor() {
    this.router.events.subscribe((event) => {
      const shown = this.shown();
      if (!shown || !(event instanceof NavigationStart) || isNote(this.router)) return;
      if (Date.now() - shown.toldAt > READ_MS) this.forget(shown);
    });
  }

  /** Where the person is now. */
  here(): string {
    return this.router.url;
  }

  /** Nobody reads any more what a page says that is gone, or that a tap has just led away from. */
  isLeft(life: DestroyRef): boolean {
    const next = this.router.currentNavigation()?.extractedUrl;
    return life.destroyed || (!!next && pathOf(this.router.serializeUrl(next)) !== pathOf(this.here()));
  }

  /** Answers what takes it back once it is no longer so. */
  tell(text: () => string, page: string | null = this.here()): () => void {
    const failure = { text, page, toldAt: Date.now(), person: untracked(this.auth.person) };
    this.failures.update((failures) => [...failures, failure]);
    return () => this.forget(failure);
  }

  /** Names what came to nothing, with the server's reason. Where no answer came, nobody knows whether it did. */
  tellOf({ task, values }: Task, error: unknown, page = this.here()): void {
    if (error === SENDER_LEFT) return;
    const isRefused = httpStatus(error) !== null && !isUnansweredError(error);
    const text = isRefused ? msg('Non siamo riusciti a {task}.') : MAYBE_DONE;
    const reason = () => (isRefused ? errorText(error, '') : '');
    this.tell(() => `${translate(text, { task: translate(task, values) })} ${reason()}`.trim(), page);
  }

  isElsewhere({ page }: MissedFailure): boolean {
    return page !== null && page !== this.router.url;
  }

  /** Leads to where it can be tried again. */
  close(failure: MissedFailure): void {
    this.forget(failure);
    if (failure.page && this.isElsewhere(failure)) void this.router.navigateByUrl(failure.page);
  }

  private forget(failure: MissedFailure): void {
    this.failures.update((failures) => failures.filter((other) => other !== failure));
  }
}
