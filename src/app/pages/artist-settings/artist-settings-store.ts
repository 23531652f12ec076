import { Injectable, inject, signal } from '@angular/core';
import { type Observable, firstValueFrom, map, tap } from 'rxjs';
import type { CalendarLink } from '../../../../contract/calendar.ts';
import type { ArtistSettings } from '../../../../contract/settings.ts';
import { AccountApi } from '../../core/api/account-api.ts';
import { ArtistApi } from '../../core/api/artist-api.ts';
import { AuthService } from '../../core/session/auth.ts';
import { withWeek } from './hours/week.ts';
import type { SaveIntent, SettingsChange, SettingsTarget } from './settings/intents.ts';

/** These calls answer only what they have changed, the others the whole settings. */
const PARTIAL: readonly SettingsTarget[] = ['books', 'schedule', 'locale'];

interface SaveOptions {
  readonly stored: () => void;
  readonly failed: (error: unknown) => void;
}

/**
 * The signed-in artist's settings. Every change shows at once and is sent by itself, one after the other in the
 * order of the taps, also when the page has been left.
 */
@Injectable({ providedIn: 'root' })
export class ArtistSettingsStore {
  private readonly api = inject(ArtistApi);
  private readonly account = inject(AccountApi);
  private readonly shown = signal<ArtistSettings | null>(null);
  private readonly link = signal<CalendarLink | null>(null);

  readonly settings = this.shown.asReadonly();
  /** The linked calendar. */
  readonly google = this.link.asReadonly();

  private queue = Promise.resolve();
  private waiting = 0;
  /** Goes up with each sign-in and sign-out: nobody sends or sees what belongs to another account. */
  private person = 0;
  /** Goes up with each change: settings that were asked for before don't know of it. */
  private turn = 0;
  /** A change was refused that may still be shown. */
  private isWrong = false;

  constructor() {
    inject(AuthService).events.subscribe(() => {
      this.person++;
      this.turn++;
      this.waiting = 0;
      this.isWrong = false;
      this.shown.set(null);
      this.link.set(null);
    });
  }

  load(): Observable<ArtistSettings> {
    this.refreshLink();
    return this.read();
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
    this.shown.update((settings) => settings && change(settings));
  }

  setLink(link: CalendarLink): void {
    if (this.shown()) this.link.set(link);
  }

  save(intent: SaveIntent, options: SaveOptions): void {
    const { person } = this;
    this.change(intent.apply);
    this.turn++;
    this.waiting++;
    this.queue = this.queue.then(() => (person === this.person ? this.write(intent, options) : undefined));
  }

  private async write(intent: SaveIntent, { stored, failed }: SaveOptions): Promise<void> {
    const { person } = this;
    try {
      const answer = await firstValueFrom(this.send(intent));
      if (person !== this.person) return;
      this.waiting--;
      // What is shown holds the changes that still wait, and the answer doesn't.
      if (!this.waiting) this.change(answer);
      if (!PARTIAL.includes(intent.target)) this.isWrong = false;
      stored();
    } catch (error) {
      if (person !== this.person) return;
      this.waiting--;
      this.isWrong = true;
      failed(error);
    }
    if (!this.waiting && this.isWrong) this.read().subscribe({ error: () => undefined });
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
        return this.account.updateMe(intent.body).pipe(map(() => (settings) => settings));
    }
  }

  private read(): Observable<ArtistSettings> {
    const { turn } = this;
    return this.api.settings().pipe(
      tap((settings) => {
        if (turn !== this.turn) return;
        this.isWrong = false;
        this.shown.set(settings);
      }),
    );
  }
}
