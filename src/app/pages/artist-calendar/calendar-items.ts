import { Injectable, computed, inject, signal } from '@angular/core';
import type { OpeningHours } from '../../domain/bookings/booking-options.ts';
import type { CalendarSlot } from '../../domain/dates/calendar-slots.ts';
import type { DateKey } from '../../domain/dates/day-keys.ts';
import { CalendarData } from './calendar-data.ts';
import { CalendarSelection } from './calendar-selection.ts';
import { CalendarTime } from './calendar-time.ts';
import { dayHoursOrWeek, gridHours } from './days/hours.ts';
import { busyIntervals, itemsByDay, itemsOfDay, splitContext } from './days/items.ts';

/** All blocks of the calendar. A block that is being moved is already at its new place. */
@Injectable()
export class CalendarItems {
  private readonly time = inject(CalendarTime);
  private readonly data = inject(CalendarData);
  private readonly selection = inject(CalendarSelection);

  readonly moved = signal<{ readonly key: string; readonly to: CalendarSlot } | null>(null);

  private readonly baseItems = computed(() => {
    const hours = this.data.hoursSrc();
    return [...this.data.days().values()].flatMap((day) =>
      itemsOfDay(day, this.time.tz(), dayHoursOrWeek(day.day, hours)),
    );
  });
  readonly all = computed(() => {
    const moved = this.moved();
    const items = this.baseItems();
    return splitContext(
      moved ? items.map((item) => (item.key === moved.key ? { ...item, ...moved.to } : item)) : items,
    );
  });
  readonly byDay = computed(() => itemsByDay(this.all()));
  readonly npBusy = computed(() => busyIntervals(this.all(), this.data.bufferMin()));

  /** Hours that the grid shows for the selected day. A block that is being moved doesn't extend them. */
  readonly gridHours = computed(() => this.hoursBeside(this.selection.selected()), {
    equal: (one, other) => one.openMin === other.openMin && one.closeMin === other.closeMin,
  });

  /** Hours that the grid would show if `day` were selected. */
  hoursBeside(day: DateKey): OpeningHours {
    return gridHours(this.selection.daysAround(day), this.data.hoursSrc(), this.baseItems());
  }
}
