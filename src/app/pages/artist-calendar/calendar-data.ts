import { DestroyRef, Injectable, computed, effect, inject, signal, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Subject, type Subscription } from 'rxjs';
import type { CalendarAppointment, CalendarDay, CalendarRange } from '../../../../contract/calendar.ts';
import { ArtistApi } from '../../core/api/artist-api.ts';
import { isNoResponseError } from '../../core/http/http.ts';
import { retryBackoff } from '../../core/server-state/polling.ts';
import { RefetchTrigger } from '../../core/server-state/refetch-trigger.ts';
import { ResponseCache } from '../../core/server-state/response-cache.ts';
import { daysInMonth, weekOf } from '../../domain/dates/calendar-days.ts';
import { type CalendarSlot, slotInstant } from '../../domain/dates/calendar-slots.ts';
import { type DateKey, addDaysToKey } from '../../domain/dates/day-keys.ts';
import { CalendarSelection, sameList } from './calendar-selection.ts';
import { CalendarTime } from './calendar-time.ts';
import { hasHoursInfo, type HoursSource } from './days/hours.ts';

/** Key of a week or month that is loaded in one request: "week:2025-05-05" (a Monday) or "month:2025-05-01". */
type RangeKey = `${'week' | 'month'}:${DateKey}`;

const weekRange = (day: DateKey): RangeKey => `week:${weekOf(day)[0]}`;
const monthRange = (day: DateKey): RangeKey => `month:${day.slice(0, 8)}01`;

/**
 * Loads the calendar by week and month as the artist navigates, and caches it. Old data stays visible while a
 * range is being reloaded.
 */
@Injectable()
export class CalendarData {
  private readonly api = inject(ArtistApi);
  private readonly time = inject(CalendarTime);
  private readonly selection = inject(CalendarSelection);
  private readonly life = inject(DestroyRef);
  private readonly cache = inject(ResponseCache);

  private readonly known = signal<ReadonlyMap<DateKey, CalendarDay>>(new Map());
  private readonly latest = signal<Omit<CalendarRange, 'days'>>({ hours: null, rules: [], bufferMin: 0 });
  private readonly answered = signal<ReadonlySet<RangeKey>>(new Set());
  private readonly failed = signal<ReadonlySet<RangeKey>>(new Set());
  private readonly loaded = new Set<RangeKey>();
  private readonly inflight = new Map<RangeKey, Subscription>();
  private later?: Subscription;
  /** Retries since the last successful response. */
  private repeats = 0;
  /**
   * True until the first response. After that, cached data from an earlier visit is ignored, because it may
   * have appointments at their old time.
   */
  private isNew = true;

  /** Day of the entry that the artist is adding. Its week is loaded too. */
  readonly draftDay = signal<DateKey | null>(null);
  /** Emits whenever the calendar is reloaded, so that dependent data can be reloaded too. */
  readonly reloads = new Subject<void>();

  readonly days = this.known.asReadonly();
  readonly bufferMin = computed(() => this.latest().bufferMin);
  readonly hoursSrc = computed<HoursSource>(() => {
    const { rules, hours: week } = this.latest();
    return { rules, week, days: this.known() };
  });

  /** The ranges needed for the current view. */
  private readonly ranges = computed(
    () => {
      const day = this.selection.selected();
      return this.selection.view() === 'mese' ? [weekRange(day), monthRange(day)] : [weekRange(day)];
    },
    { equal: sameList },
  );
  /**
   * The ranges to load: those in view, the week of a new entry, and next week, which the artist is likely to
   * open.
   */
  private readonly wanted = computed(
    () => {
      const nextWeek = weekRange(addDaysToKey(this.time.today(), 7));
      const draft = this.draftDay();
      return [...new Set([...this.ranges(), nextWeek, ...(draft ? [weekRange(draft)] : [])])];
    },
    { equal: sameList },
  );

  readonly calState = computed(() => {
    const missing = this.ranges().filter((range) => !this.answered().has(range) && !this.isCovered(range));
    if (!missing.length) return 'ready';
    return missing.some((range) => this.failed().has(range)) ? 'error' : 'loading';
  });

  readonly knowsHours = computed(() => this.answered().size > 0);
  /** True if the artist hasn't set any working hours yet. */
  readonly keepsNoHours = computed(() => this.knowsHours() && !hasHoursInfo(this.hoursSrc()));

  constructor() {
    this.life.onDestroy(() => this.stop());
    inject(RefetchTrigger)
      .pipe(takeUntilDestroyed())
      .subscribe(() => this.reload());
    effect(() => {
      this.wanted();
      untracked(() => this.readMissing());
    });
  }

  private readMissing(): void {
    for (const range of this.wanted())
      if (!this.loaded.has(range) && !this.inflight.has(range)) this.read(range);
  }

  /**
   * Reloads the calendar. Cancels requests in flight, because their responses may be older than the latest
   * change.
   */
  reload(): void {
    if (this.life.destroyed) return;
    this.stop();
    this.loaded.clear();
    for (const range of this.wanted()) this.read(range);
    this.reloads.next();
  }

  retryCalendar(): void {
    for (const range of this.ranges()) this.read(range);
  }

  /**
   * Applies a move that the server has accepted, so that the appointment doesn't jump back until the calendar
   * is reloaded.
   */
  place(id: string, slot: CalendarSlot): void {
    const days = new Map(this.known());
    const appointment = takeOut(days, (other) => other.id === id)[0];
    const day = days.get(slot.day);
    if (appointment && day) {
      const moved = {
        ...appointment,
        startsAt: slotInstant(slot, this.time.tz()),
        durationMin: slot.durationMin,
      };
      days.set(slot.day, { ...day, appointments: [...day.appointments, moved] });
    }
    this.known.set(days);
  }

  private read(range: RangeKey): void {
    this.inflight.get(range)?.unsubscribe();
    this.failed.update((failed) => without(failed, range));
    const [view, from] = range.split(':') as ['week' | 'month', DateKey];
    const cached = this.cache.of<CalendarRange>(range);
    const last = cached.last();
    if (last && this.isNew) this.take(range, last);
    const keep = cached.keeper();
    const request = this.api.calendar({ view, from }).subscribe({
      next: (answer) => {
        keep(answer);
        this.isNew = false;
        this.repeats = 0;
        this.inflight.delete(range);
        this.loaded.add(range);
        this.take(range, answer);
      },
      error: (error: unknown) => {
        this.inflight.delete(range);
        this.failed.update((failed) => new Set(failed).add(range));
        if (!isNoResponseError(error)) return;
        this.later?.unsubscribe();
        // Retry in the background, because the visible data may be older than the artist's last change. If no
        // data is visible, the error message has a retry button instead.
        if (this.calState() === 'error') return;
        this.later = retryBackoff(this.repeats).subscribe(() => {
          this.repeats++;
          this.readMissing();
        });
      },
    });
    if (!request.closed) this.inflight.set(range, request);
  }

  /** Stores a loaded range. Removes its appointments from all other days first, because they may have been moved. */
  private take(range: RangeKey, { days: read, ...latest }: CalendarRange): void {
    this.answered.update((answered) => new Set(answered).add(range));
    const days = new Map(this.known());
    const here = new Set(read.flatMap((day) => [...day.appointments, ...day.cancelled]).map(({ id }) => id));
    takeOut(days, ({ id }) => here.has(id));
    for (const day of read) days.set(day.day, day);
    this.known.set(days);
    this.latest.set(latest);
  }

  private isCovered(range: RangeKey): boolean {
    const [view, first] = range.split(':');
    const count = view === 'week' ? 7 : daysInMonth(first);
    return Array.from({ length: count }, (_, days) => addDaysToKey(first, days)).every((day) =>
      this.known().has(day),
    );
  }

  private stop(): void {
    for (const request of this.inflight.values()) request.unsubscribe();
    this.inflight.clear();
    this.later?.unsubscribe();
  }
}

/** Removes the matching appointments from all days, and returns them. */
function takeOut(
  days: Map<DateKey, CalendarDay>,
  isMeant: (appointment: CalendarAppointment) => boolean,
): CalendarAppointment[] {
  const taken: CalendarAppointment[] = [];
  for (const [key, day] of days) {
    const found = [...day.appointments, ...day.cancelled].filter(isMeant);
    if (!found.length) continue;
    taken.push(...found);
    const others = (list: CalendarAppointment[]) => list.filter((each) => !found.includes(each));
    days.set(key, { ...day, appointments: others(day.appointments), cancelled: others(day.cancelled) });
  }
  return taken;
}

function without<T>(values: ReadonlySet<T>, gone: T): ReadonlySet<T> {
  return values.has(gone) ? new Set([...values].filter((value) => value !== gone)) : values;
}
