import {
  Component,
  ElementRef,
  afterNextRender,
  booleanAttribute,
  computed,
  inject,
  input,
  model,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { MANUAL_HORIZON_DAYS, MANUAL_MAX_LENGTH, MANUAL_MIN_LENGTH } from '../../../../../contract/limits.ts';
import type { ProposalSlot } from '../../../../../contract/requests.ts';
import { DEFAULT_TIME_ZONE, addDaysToKey, toDateKey } from '../../../domain/dates/day-keys.ts';
import { isOneOf } from '../../../domain/cases.ts';
import { upperCase } from '../../../domain/intl-formats.ts';
import { formatMinutes } from '../../../domain/dates/times.ts';
import { translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { Stepper } from '../../../ui/stepper.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import {
  MANUAL_DATE_TEXTS,
  MANUAL_STEP_MIN,
  type ManualDateProblem,
  manualDateProblem,
  manualSlot,
  minutesLabel,
  parseStartTime,
  readManualDate,
} from './manual-date.ts';

/** Form for a date that isn't among the free times from the calendar. */
@Component({
  selector: 'vl-manual-date-form',
  imports: [Button, FieldLabel, Stepper, TextInput, Tr],
  templateUrl: './manual-date-form.html',
  styleUrl: './manual-date-form.css',
  host: { role: 'group', '[attr.aria-labelledby]': 'titleId' },
})
export class ManualDateForm {
  readonly day = model.required<string>();
  /** Text of the time field. */
  readonly time = model.required<string>();
  /** Length of the session in minutes. */
  readonly length = model.required<number>();
  /** Start times of the dates that are already listed. */
  readonly takenStarts = input.required<readonly string[]>();
  readonly tz = input(DEFAULT_TIME_ZONE);
  /** Whether the form gets the focus when it appears. True if the artist has opened it. */
  readonly focused = input(false, { transform: booleanAttribute });
  readonly add = output<ProposalSlot>();
  readonly cancel = output();

  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly dayField = viewChild.required<ElementRef<HTMLInputElement>>('dayField');

  protected readonly manualProblem = signal<ManualDateProblem | null>(null);
  protected readonly problemText = computed(() => {
    const problem = this.manualProblem();
    return problem && translate(MANUAL_DATE_TEXTS[problem]);
  });
  protected readonly isDayWrong = computed(() => isOneOf(this.manualProblem(), 'DAY', 'PAST', 'FAR'));
  protected readonly isTimeWrong = computed(() => isOneOf(this.manualProblem(), 'TIME', 'LATE'));

  protected readonly firstDay = computed(() => toDateKey(this.tz(), Date.now()));
  protected readonly lastDay = computed(() => addDaysToKey(this.firstDay(), MANUAL_HORIZON_DAYS));
  protected readonly step = MANUAL_STEP_MIN;
  protected readonly shortest = MANUAL_MIN_LENGTH;
  protected readonly longest = MANUAL_MAX_LENGTH;
  protected readonly lengthText = (minutes: number) => upperCase(minutesLabel(minutes));

  protected readonly titleId = uniqueId('manual-date');
  protected readonly dayId = uniqueId('manual-day');
  protected readonly timeId = uniqueId('manual-time');
  protected readonly problemId = uniqueId('manual-problem');

  constructor() {
    afterNextRender(() => {
      if (this.focused()) this.focus();
    });
  }

  private focus(): void {
    this.dayField().nativeElement.focus({ preventScroll: true });
    this.host.scrollIntoView({ block: 'nearest' });
  }

  /** Whether a day has been entered, even an incomplete one. */
  isBegun(): boolean {
    return this.day() !== '' || this.dayField().nativeElement.validity.badInput;
  }

  /** Shows what is wrong with the date, and focuses the form. */
  refuse(): void {
    this.submit();
    this.focus();
  }

  protected typeDay(day: string): void {
    this.day.set(day);
    this.manualProblem.set(null);
  }

  protected typeTime(time: string): void {
    this.time.set(time);
    this.manualProblem.set(null);
  }

  /** Rounds the time on blur. Doing so earlier would change a time that is still being typed. */
  protected tidyTime(): void {
    const start = parseStartTime(this.time());
    this.time.set(start === null ? '' : formatMinutes(start));
  }

  protected setLength(minutes: number): void {
    this.length.set(minutes);
    this.manualProblem.set(null);
  }

  protected submit(): void {
    const date = readManualDate(this.day(), this.time(), this.length());
    this.manualProblem.set(manualDateProblem(date, this.takenStarts(), Date.now(), this.tz()));
    const slot = manualSlot(date, this.tz());
    if (!this.manualProblem() && slot) this.add.emit(slot);
  }
}
