import { Injectable, inject, signal } from '@angular/core';
import { type Observable, firstValueFrom, map, tap } from 'rxjs';
import type { CalendarLink } from '../../../../contract/calendar.ts';
import type { ArtistSettings } from '../../../../contract/settings.ts';
import { AccountApi } from '../../core/api/account-api.ts';
import { ArtistApi } from '../../core/api/artist-api.ts';
import { UnloadQueue } from '../../core/http/unload-queue.ts';
import { AuthService } from '../../core/session/auth.ts';
import { withWeek } from './hours/week.ts';
import { type SaveIntent, type SettingsChange, mergeIntents } from './settings/intents.ts';

interface SaveOptions {
  readonly stored: () => void;
  readonly failed: (error: unknown) => void;
}

/**
 * Settings of the signed-in artist. Changes show at once and are saved in the background, one request after
 * the other, even after the settings page is left. When the browser tab closes, all pending changes are
 * merged and sent at once.
 */
@Injectable({ providedIn: 'root' })
export class ArtistSettingsStore {
  private readonly api = inject(ArtistApi);
  private readonly account = inject(AccountApi);
  private readonly shown = signal<ArtistSettings | null>(null);
  private readonly link = signal<CalendarLink | null>(null);

  /** Includes changes that haven't been saved yet. */
  readonly settings = this.shown.asReadonly();
  /** Link to the artist's Google Calendar, with the URL of the calendar feed. */
  readonly google = this.link.asReadonly();

  /** Last settings confirmed by the server, without pending changes. */
  private confirmed: ArtistSettings | null = null;
  private queue = Promise.resolve();
  /** Changes that haven't been saved yet. The first one is being sent. */
  private pending: readonly SaveIntent[] = [];
  /**
   * Incremented at each sign-in and sign-out, so that changes and responses of the previous account are
   * dropped.
   */
  private person = 0;
  /** Incremented on every change, so that settings requested before it are discarded as stale. */
  private turn = 0;

  constructor() {
    inject(UnloadQueue).add(() => {
      for (const intent of mergeIntents(this.pending))
        this.send(intent).subscribe({ error: () => undefined });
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
        // Ignore a stale response: it may lack a change that was pending or has been made since.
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

  /** Applies a change that doesn't have to be sent, for example because it's already saved. */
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
    // Responses lack the changes that are still pending. Keep showing the current state until all are saved.
    this.pending = this.pending.slice(1);
    if (this.pending.length) return;
    this.take(this.confirmed);
    // The change may have been saved and only the response lost, so reload.
    if (!isStored) this.refresh().subscribe({ error: () => undefined });
  }

  /** Sends a change. Emits a function that applies the response to the settings. */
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
