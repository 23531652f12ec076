import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  booleanAttribute,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';
import type { WorkingHoursRule } from '../../../../../contract/calendar.ts';
import { weekdayLongName, weekdayShortName } from '../../../domain/calendar-names.ts';
import { upperCase } from '../../../domain/platform-formats.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Toggle } from '../../../ui/toggle.ts';
import { Tr } from '../../../ui/tr.ts';
import {
  closesTooEarly,
  copyDayHours,
  copySourceDay,
  hoursDays,
  openDayRules,
  setDayOpen,
  timeOptions,
  type HoursDay,
} from './hours-days.ts';
import { sameWeek, type HoursWindow } from './week.ts';

/** The working hours of each day of the week. */
@Component({
  selector: 'vl-impostazioni-hours-sheet',
  imports: [Button, Callout, Card, Sheet, SheetContent, SheetTitle, TextInput, Toggle, Tr],
  templateUrl: './hours-sheet.html',
  styleUrl: './hours-sheet.css',
})
export class HoursSheet {
  readonly open = input(false, { transform: booleanAttribute });
  readonly week = input<readonly WorkingHoursRule[]>([]);
  readonly usual = input<HoursWindow | null>(null);
  /** The day that the focus begins on. */
  readonly focusDay = input<number | null>(null);
  readonly busy = input(false, { transform: booleanAttribute });
  readonly error = input<string | null>(null);
  readonly save = output<WorkingHoursRule[]>();
  readonly closed = output();

  protected readonly days = signal<readonly HoursDay[]>([]);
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
  protected readonly canSave = computed(
    () =>
      !this.busy() && !this.days().some(closesTooEarly) && !sameWeek(openDayRules(this.days()), this.week()),
  );
  protected readonly timeOptions = timeOptions;

  private readonly injector = inject(Injector);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  constructor() {
    effect(() => {
      if (this.open()) untracked(() => this.startAfresh());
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

  protected submit(): void {
    if (this.canSave()) this.save.emit(openDayRules(this.days()));
  }

  private startAfresh(): void {
    this.days.set(hoursDays(this.week(), this.usual()));
    const day = this.days().find(({ weekday }) => weekday === this.focusDay());
    if (!day) return;
    const control = `#hs-${day.weekday}-${day.open ? 'start' : 'switch'}`;
    // The sheet takes the focus first.
    afterNextRender(() => setTimeout(() => this.host.querySelector<HTMLElement>(control)?.focus()), {
      injector: this.injector,
    });
  }
}
