import { Component, ElementRef, afterNextRender, computed, inject, input, model } from '@angular/core';
import { weekdayLongName, weekdayShortName } from '../domain/dates/calendar-names.ts';
import {
  closesTooEarly,
  copyDayHours,
  copySourceDay,
  setDayOpen,
  timeOptions,
  type HoursDay,
} from '../domain/dates/week-hours.ts';
import { upperCase } from '../domain/intl-formats.ts';
import { msg } from '../domain/translate.ts';
import { Button } from './button.ts';
import { Card } from './card.ts';
import { TextInput } from './text-input.ts';
import { Toggle } from './toggle.ts';
import { Tr } from './tr.ts';

/** Editor for the hours of each weekday. Rows keep their height when a day is switched on or off. */
@Component({
  selector: 'vl-week-hours',
  imports: [Button, Card, TextInput, Toggle, Tr],
  templateUrl: './week-hours.html',
  styleUrl: './week-hours.css',
})
export class WeekHours {
  readonly days = model.required<readonly HoursDay[]>();
  readonly label = input.required<string>();
  /** Accessible names of a day's two time fields. */
  readonly startLabel = input<string>(msg('{day}, apertura'));
  readonly endLabel = input<string>(msg('{day}, chiusura'));
  /** Weekday that gets the initial focus. */
  readonly focusDay = input<number | null>(null);

  protected readonly rows = computed(() => {
    const copyFrom = copySourceDay(this.days());
    return this.days().map((day) => ({
      ...day,
      name: upperCase(weekdayShortName(day.weekday)),
      fullName: weekdayLongName(day.weekday),
      isWrong: closesTooEarly(day),
      isCopied: day.weekday === copyFrom,
    }));
  });
  protected readonly timeOptions = timeOptions;

  constructor() {
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    afterNextRender(() => {
      const id = `hs-${this.focusDay()}`;
      const control = host.querySelector<HTMLElement>(`#${id}-start, #${id}-switch`);
      // The surrounding sheet takes the focus first.
      setTimeout(() => control?.focus());
    });
  }

  protected setOpen(weekday: number, open: boolean): void {
    this.days.update((days) => setDayOpen(days, weekday, open));
  }

  protected setTime(weekday: number, which: 'startMin' | 'endMin', value: string): void {
    this.days.update((days) =>
      days.map((day) => (day.weekday === weekday ? { ...day, [which]: Number(value) } : day)),
    );
  }

  protected copy(weekday: number): void {
    this.days.update((days) => copyDayHours(days, weekday));
  }
}
