import { Component, input, output } from '@angular/core';
import { Swipe } from './swipe.ts';

export interface StripDay {
  /** The day as "YYYY-MM-DD". */
  readonly key: string;
  /** Short name of the weekday, in capitals. */
  readonly dow: string;
  /** Day of the month. */
  readonly n: number;
  readonly selected: boolean;
  /** Whether the page shows this day. */
  readonly inWindow: boolean;
  readonly today: boolean;
  readonly mark: 'busy' | 'conflict' | null;
  /** Accessible name of the day. */
  readonly aria: string;
}

/**
 * The days of a week as buttons. Highlights the days that the page shows, and the selected one. Users change the week
 * by swiping, or with the buttons at both ends.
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
  /** Accessible names of the buttons for the previous and next week. A button without a label isn't shown. */
  readonly previousLabel = input<string>();
  readonly nextLabel = input<string>();

  /** Emits the key of the pressed day. */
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
