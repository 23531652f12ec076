import { Injectable, inject, signal } from '@angular/core';
import { type Observable, firstValueFrom, map, tap } from 'rxjs';
import type { CalendarLink } from '../../../../contract/calendar.ts';
import type { ArtistSettings } from '../../../../contract/settings.ts';
import { AccountApi } from '../../core/api/account-api.ts';
import { ArtistApi } from '../../core/api/artist-api.ts';
import { ClosingPage } from '../../core/closing-page.ts';
import { AuthService } from '../../core/session/auth.ts';
import { withWeek } from './hours/week.ts';
import { type SaveIntent, type SettingsChange, newestOf } from './settings/intents.ts';

interface SaveOptions {
  readonly stored: () => void;
  readonly failed: (error: unknown) => void;
}

/**
 * The signed-in artist's settings. Every change shows at once and is sent by itself, one after the other in the
 * order of the taps, also when the page has been left. One that is being closed sends the newest state of them all.
 */
@Injectable({ providedIn: 'root' })
export class ArtistSettingsStore {
  private readonly api = inject(ArtistApi);
  private readonly account = inject(AccountApi);
  private readonly shown = signal<ArtistSettings | null>(null);
  private readonly link = signal<CalendarLink | null>(null);

  /** With the changes that are still to be saved. */
  readonly settings = this.shown.asReadonly();
  /** The linked calendar. */
  readonly google = this.link.asReadonly();

  /** What the server is known to have. */
  private confirmed: ArtistSettings | null = null;
  private queue = Promise.resolve();
  /** The oldest is on its way. */
  private pending: readonly SaveIntent[] = [];
  /** Goes up with each sign-in and sign-out: nobody sends or sees what belongs to another account. */
  private person = 0;
  /** Goes up with each change: settings that were asked for before don't know of it. */
  private turn = 0;

  constructor() {
    inject(ClosingPage).add(() => {
      for (const intent of newestOf(this.pending)) this.send(intent).subscribe({ error: () => undefined });
    });
    inject(AuthService).events.subscribe(() => {
      this.person++;
      this.turn++;
      this.pending = [];
      this.take(null);
      this.link.set(null);
    });
  }

  load(): Observable<ArtistSettings> {
    this.refreshLink();
    return this.refresh();
  }

  refresh(): Observable<ArtistSettings> {
    const { turn, pending } = this;
    return this.api.settings().pipe(
      tap((settings) => {
        // They may have been read before a change arrived that is on its way.
        if (turn === this.turn && !pending.length) this.take(settings);
      }),
    );
  }

  refreshLink(): void {
    const { person } = this;
    this.api.calendarLink().subscribe({
      next: (link) => {
        if (person === this.person) this.link.set(link);
      },
      error: () => undefined,
    });
  }

  /** For what the server has taken already. */
  change(change: SettingsChange): void {
    this.confirmed = this.confirmed && change(this.confirmed);
    this.show(change);
  }

  setLink(link: CalendarLink): void {
    if (this.shown()) this.link.set(link);
  }

  save(intent: SaveIntent, options: SaveOptions): void {
    const { person } = this;
    this.show(intent.apply);
    this.pending = [...this.pending, intent];
    this.queue = this.queue.then(() => (person === this.person ? this.write(intent, options) : undefined));
  }

  private async write(intent: SaveIntent, { stored, failed }: SaveOptions): Promise<void> {
    const { person } = this;
    let isStored = true;
    try {
      const answer = await firstValueFrom(this.send(intent));
      if (person !== this.person) return;
      this.confirmed = this.confirmed && answer(this.confirmed);
      stored();
    } catch (error) {
      if (person !== this.person) return;
      isStored = false;
      failed(error);
    }
    // What is shown holds the changes that still wait, and the answers don't.
    this.pending = this.pending.slice(1);
    if (this.pending.length) return;
    this.take(this.confirmed);
    // It may have arrived, and only the answer got lost.
    if (!isStored) this.refresh().subscribe({ error: () => undefined });
  }

  /** Answers what the settings are now. */
  private send(intent: SaveIntent): Observable<SettingsChange> {
    const whole = map((settings: ArtistSettings) => () => settings);
    switch (intent.target) {
      case 'booking':
        return this.api.saveBookingSettings(intent.body).pipe(whole);
      case 'payments':
        return this.api.savePaymentSettings(intent.body).pipe(whole);
      case 'requests':
        return this.api.saveRequestSettings(intent.body).pipe(whole);
      case 'notifications':
        return this.api.saveNotificationSettings(intent.body).pipe(whole);
      case 'account':
        return this.api.saveAccountSettings(intent.body).pipe(whole);
      case 'books':
        return this.api.setBooks(intent.body).pipe(map((books) => (settings) => ({ ...settings, books })));
      case 'schedule':
        return this.api
          .setSchedule(intent.body)
          .pipe(map((rules) => (settings) => withWeek(settings, rules)));
      case 'locale':
        return this.account.updateMe(intent.body).pipe(map(() => intent.apply));
    }
  }

  private take(settings: ArtistSettings | null): void {
    this.confirmed = settings;
    this.shown.set(settings);
  }

  private show(change: SettingsChange): void {
    this.turn++;
    this.shown.update((settings) => settings && change(settings));
  }
}
