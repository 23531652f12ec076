import { Component, booleanAttribute, computed, input, output } from '@angular/core';
import type { ScheduleBody, WorkingHoursRule } from '../../../../../contract/calendar.ts';
import {
  closesTooEarly,
  hoursDays,
  openDayRules,
  sameWeek,
  type HoursDay,
} from '../../../domain/dates/week-hours.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { formState } from '../../../ui/form-state.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { StickyBar } from '../../../ui/sticky-bar.ts';
import { Tr } from '../../../ui/tr.ts';
import { WeekHours } from '../../../ui/week-hours.ts';
import { scheduleBody, usualWindow, type HoursWindow } from './week.ts';

@Component({
  selector: 'vl-impostazioni-hours-sheet',
  imports: [Button, Callout, Sheet, SheetTitle, StickyBar, Tr, WeekHours],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Giorni e orari di lavoro' | tr }}</vl-sheet-title>
      <p class="vl-p-help">
        {{ 'Accendi i giorni in cui lavori e scegli gli orari di ciascuno. Un giorno spento è chiuso.' | tr }}
      </p>
      <vl-week-hours
        [label]="'Giorni e orari di lavoro' | tr"
        [startLabel]="startLabel"
        [endLabel]="endLabel"
        [focusDay]="focusDay()"
        [(days)]="days"
      />
      @if (error(); as text) {
        <vl-callout layout="bar" alert>{{ text }}</vl-callout>
      }
      <vl-sticky-bar variant="sheet">
        <button type="button" vl-button block [disabled]="!canSave()" (click)="submit()">
          {{ busy() ? ('Un attimo…' | tr) : ('Salva gli orari' | tr) }}
        </button>
      </vl-sticky-bar>
    </vl-sheet>
  `,
  styles: `
    vl-week-hours,
    vl-callout {
      display: block;
      margin-block: 16px;
    }
  `,
})
export class HoursSheet {
  readonly week = input.required<readonly WorkingHoursRule[]>();
  readonly usual = input<HoursWindow | null>(null);
  /** Weekday that gets the focus when the sheet opens. */
  readonly focusDay = input<number | null>(null);
  readonly busy = input(false, { transform: booleanAttribute });
  readonly error = input<string | null>(null);
  readonly save = output<Required<ScheduleBody>>();
  readonly closed = output();

  /** The week before it is edited. */
  private readonly before = formState(() => this.week());
  protected readonly days = formState<readonly HoursDay[]>(() =>
    hoursDays(this.before(), usualWindow(this.before(), this.usual())),
  );
  protected readonly canSave = computed(
    () =>
      !this.busy() &&
      !this.days().some(closesTooEarly) &&
      !sameWeek(openDayRules(this.days()), this.before()),
  );
  protected readonly startLabel = msg('{day}, dalle');
  protected readonly endLabel = msg('{day}, alle');

  protected submit(): void {
    if (!this.canSave()) return;
    const before = this.before();
    const workOf = (weekday: number) => before.find((rule) => rule.weekday === weekday)?.work ?? 'CUSTOM';
    const after = openDayRules(this.days()).map((rule) => ({ ...rule, work: workOf(rule.weekday) }));
    this.save.emit(scheduleBody(after, before));
  }
}
