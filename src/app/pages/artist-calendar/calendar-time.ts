import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ArtistApi } from '../../core/api/artist-api.ts';
import type { CalendarNow } from '../../domain/bookings/booking-clashes.ts';
import { DEFAULT_TIME_ZONE, minutesOfDay, toDateKey } from '../../domain/dates/day-keys.ts';

const CLOCK_TICK_MS = 30_000;

/** The current date and time in the artist's time zone. */
@Injectable()
export class CalendarTime {
  private readonly nowMs = signal(Date.now());
  readonly tz = signal(DEFAULT_TIME_ZONE);
  /** True once the profile has loaded or failed to load, so that `tz` is final. */
  readonly tzReady = signal(false);

  readonly today = computed(() => toDateKey(this.tz(), this.nowMs()));
  readonly nowMin = computed(() => minutesOfDay(this.tz(), this.nowMs()));
  readonly now = computed<CalendarNow>(() => ({ today: this.today(), nowMin: this.nowMin() }));

  constructor() {
    const clock = setInterval(() => this.nowMs.set(Date.now()), CLOCK_TICK_MS);
    inject(DestroyRef).onDestroy(() => clearInterval(clock));
    inject(ArtistApi)
      .profile()
      .pipe(takeUntilDestroyed())
      .subscribe({
        next: ({ timezone }) => {
          if (timezone) this.tz.set(timezone);
          this.tzReady.set(true);
        },
        error: () => this.tzReady.set(true),
      });
  }
}
