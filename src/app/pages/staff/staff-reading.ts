import { DestroyRef, inject, signal } from '@angular/core';
import { type Observable, firstValueFrom } from 'rxjs';
import { httpStatus } from '../../core/http.ts';
import { PlatformService } from '../../core/platform.ts';
import { AuthService } from '../../core/session/auth.ts';

export type StaffState = 'loading' | 'signed-out' | 'forbidden' | 'failed' | 'ready';

/**
 * What a page of the staff's reads. Any visitor may open such a page: only the server knows who may read it, and
 * its refusal decides what the page shows. Created while its page is being created.
 */
export class StaffReading<T> {
  private readonly request: () => Observable<T>;
  private readonly take: (answer: T) => void;
  private readonly auth = inject(AuthService);
  private readonly stage = signal<StaffState>('loading');
  private readonly renewing = signal(false);
  private readonly renewalFailed = signal(false);
  /** Of several requests only the newest counts. */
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

  /** Asks again while what is shown stays, unless the right to see it has gone. */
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
