import { DestroyRef, inject, signal } from '@angular/core';
import { type Observable, firstValueFrom } from 'rxjs';
import { PlatformService } from '../../core/device/platform.ts';
import { httpStatus } from '../../core/http/http.ts';
import { AuthService } from '../../core/session/auth.ts';

export type StaffState = 'loading' | 'signed-out' | 'forbidden' | 'failed' | 'ready';

/**
 * Loads the data of a staff page. Anybody can open such a page: only the server knows who has access, and its
 * response decides what is shown. Must be created in an injection context.
 */
export class StaffResource<T> {
  private readonly request: () => Observable<T>;
  private readonly take: (answer: T) => void;
  private readonly auth = inject(AuthService);
  private readonly stage = signal<StaffState>('loading');
  private readonly renewing = signal(false);
  private readonly renewalFailed = signal(false);
  /** Incremented on every request, so that responses to older ones are ignored. */
  private turn = 0;

  readonly state = this.stage.asReadonly();
  readonly refreshing = this.renewing.asReadonly();
  readonly refreshFailed = this.renewalFailed.asReadonly();

  constructor(request: () => Observable<T>, take: (answer: T) => void) {
    this.request = request;
    this.take = take;
    inject(DestroyRef).onDestroy(() => this.turn++);
    if (inject(PlatformService).isBrowser) void this.load();
  }

  async load(): Promise<void> {
    const turn = ++this.turn;
    this.stage.set('loading');
    this.renewalFailed.set(false);
    const user = await this.auth.findAccount().catch(() => null);
    if (turn !== this.turn) return;
    if (user) await this.ask(turn, (state) => this.stage.set(state));
    else this.stage.set('signed-out');
  }

  /** Reloads the data. What is shown stays visible, unless the user no longer has access. */
  async refresh(): Promise<void> {
    if (this.renewing() || this.stage() !== 'ready') return;
    this.renewing.set(true);
    this.renewalFailed.set(false);
    await this.ask(++this.turn, (state) => {
      if (state === 'failed') this.renewalFailed.set(true);
      else this.stage.set(state);
    });
    this.renewing.set(false);
  }

  private async ask(turn: number, show: (state: StaffState) => void): Promise<void> {
    try {
      const answer = await firstValueFrom(this.request());
      if (turn !== this.turn) return;
      this.take(answer);
      show('ready');
    } catch (error) {
      const status = httpStatus(error);
      if (turn === this.turn) show(status === 401 ? 'signed-out' : status === 403 ? 'forbidden' : 'failed');
    }
  }
}
