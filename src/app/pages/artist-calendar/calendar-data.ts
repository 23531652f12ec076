import { DestroyRef, Injectable, computed, effect, inject, signal, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { Subject, type Subscription } from 'rxjs';
import type { CalendarAppointment, CalendarDay, CalendarRange } from '../../../../contract/calendar.ts';
import { ArtistApi } from '../../core/api/artist-api.ts';
import { isUnansweredError } from '../../core/http.ts';
import { timeToAskAgain } from '../../core/keep-fresh.ts';
import { LastShown } from '../../core/last-shown.ts';
import { Outdated } from '../../core/outdated.ts';
import { daysInMonth, weekOf } from '../../domain/calendar-days.ts';
import { type CalendarSlot, slotInstant } from '../../domain/calendar-slots.ts';
import { type DateKey, addDaysToKey } from '../../domain/day-keys.ts';
import { CalendarSelection, sameList } from './calendar-selection.ts';
import { CalendarTime } from './calendar-time.ts';
import { hasHoursInfo, type HoursSource } from './days/hours.ts';

/** A stretch that is asked for at once: "week:2025-05-05" from its Monday, or "month:2025-05-01". */
type RangeKey = `${'week' | 'month'}:${DateKey}`;

const weekRange = (day: DateKey): RangeKey => `week:${weekOf(day)[0]}`;
const monthRange = (day: DateKey): RangeKey => `month:${day.slice(0, 8)}01`;

/**
 * The days of the calendar, read in weeks and months as somebody comes to them, and kept. Each range is asked for
 * once until something has changed; what is shown stays while it is read again.
 */
@Injectable()
export class CalendarData {
  private readonly api = inject(ArtistApi);
  private readonly time = inject(CalendarTime);
  private readonly selection = inject(CalendarSelection);
  private readonly life = inject(DestroyRef);
  private readonly shown = inject(LastShown);

  private readonly known = signal<ReadonlyMap<DateKey, CalendarDay>>(new Map());
  private readonly latest = signal<Omit<CalendarRange, 'days'>>({ hours: null, rules: [], bufferMin: 0 });
  private readonly answered = signal<ReadonlySet<RangeKey>>(new Set());
  private readonly failed = signal<ReadonlySet<RangeKey>>(new Set());
  private readonly loaded = new Set<RangeKey>();
  private readonly inflight = new Map<RangeKey, Subscription>();
  private later?: Subscription;
  /** Since somebody last answered. */
  private repeats = 0;
  /** Nothing has been answered yet. From then on an earlier visit would take appointments away from where they are by now. */
  private isNew = true;

  /** The day of an entry that is being written: its week is wanted too. */
  readonly draftDay = signal<DateKey | null>(null);
  /** Something was stored: whatever else follows from the calendar is read again. */
  readonly reloads = new Subject<void>();

  readonly days = this.known.asReadonly();
  readonly bufferMin = computed(() => this.latest().bufferMin);
  readonly hoursSrc = computed<HoursSource>(() => {
    const { rules, hours: week } = this.latest();
    return { rules, week, days: this.known() };
  });

  /** What the page can't do without. */
  private readonly ranges = computed(
    () => {
      const day = this.selection.selected();
      return this.selection.view() === 'mese' ? [weekRange(day), monthRange(day)] : [weekRange(day)];
    },
    { equal: sameList },
  );
  /** The artist will look ahead next. */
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
  /** The artist hasn't said yet on which days they work. */
  readonly keepsNoHours = computed(() => this.knowsHours() && !hasHoursInfo(this.hoursSrc()));

  constructor() {
    this.life.onDestroy(() => this.stop());
    inject(Outdated)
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

  /** After every change: an answer that was on its way may be older than it. */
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

  /** Puts an appointment where the server has just moved it, so that it stays there until the server says so itself. */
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
    const remembered = this.shown.of<CalendarRange>(range);
    const last = remembered.last();
    if (last && this.isNew) this.take(range, last);
    const keep = remembered.keeper();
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
        if (!isUnansweredError(error)) return;
        this.later?.unsubscribe();
        // What is shown may be from before the artist's own change. Where nothing is, a button asks again.
        if (this.calState() === 'error') return;
        this.later = timeToAskAgain(this.repeats).subscribe(() => {
          this.repeats++;
          this.readMissing();
        });
      },
    });
    if (!request.closed) this.inflight.set(range, request);
  }

  /** An appointment that has moved here is no longer where it was. */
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

/** Takes appointments out of the days that hold them. */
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
