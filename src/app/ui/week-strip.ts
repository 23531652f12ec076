import { Component, input, output } from '@angular/core';
import { Swipe } from './swipe.ts';

export interface StripDay {
  /** The day as year-month-day. */
  readonly key: string;
  /** The short weekday in capitals. */
  readonly dow: string;
  /** The day of the month. */
  readonly n: number;
  readonly selected: boolean;
  /** The page shows this day. */
  readonly inWindow: boolean;
  readonly today: boolean;
  readonly mark: 'busy' | 'conflict' | null;
  /** What the day is called aloud. */
  readonly aria: string;
}

/**
 * The seven days of a week as buttons: the shown ones stand on one band, the chosen one is lit. A swipe asks for
 * another week; so do the two buttons at its ends, for the keyboard and the mouse.
 */
@Component({
  selector: 'vl-week-strip',
  template: `
    @if (previousLabel(); as label) {
      <button type="button" class="step" [attr.aria-label]="label" (click)="week.emit(-1)">‹</button>
    }
    @for (day of days(); track day.key) {
      <button
        type="button"
        class="day"
        [class.in-window]="day.inWindow"
        [attr.aria-pressed]="day.selected"
        [attr.aria-current]="day.today ? 'date' : null"
        [attr.aria-label]="day.aria"
        (click)="choose(day.key)"
      >
        <span class="weekday">{{ day.dow }}</span>
        <span class="number">{{ day.n }}</span>
        <i [class]="day.mark ? 'is-' + day.mark : ''"></i>
      </button>
    }
    @if (nextLabel(); as label) {
      <button type="button" class="step is-next" [attr.aria-label]="label" (click)="week.emit(1)">›</button>
    }
  `,
  styleUrls: ['./week-strip.css', './turn-buttons.css'],
  host: {
    '(pointerdown)': 'swipe.begin($event)',
    '(pointerup)': 'onSwipeEnd($event)',
    '(pointercancel)': 'swipe.forget()',
  },
})
export class WeekStrip {
  readonly days = input.required<readonly StripDay[]>();
  /** With a label, the button that leads a week back or on is there. */
  readonly previousLabel = input<string>();
  readonly nextLabel = input<string>();

  /** The key of a pressed day. */
  readonly pick = output<string>();
  readonly week = output<1 | -1>();

  protected readonly swipe = new Swipe();

  protected choose(key: string): void {
    if (!this.swipe.hasJustEnded()) this.pick.emit(key);
  }

  protected onSwipeEnd(event: PointerEvent): void {
    const step = this.swipe.end(event);
    if (step) this.week.emit(step);
  }
}
