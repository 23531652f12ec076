import { Component, inject } from '@angular/core';
import { ErrorState } from '../../../ui/error-state.ts';
import { Tr } from '../../../ui/tr.ts';
import { CalendarData } from '../calendar-data.ts';

@Component({
  selector: 'vl-cal-load-error',
  imports: [ErrorState, Tr],
  template: ` <vl-error-state [heading]="'Calendario non caricato' | tr" (retry)="data.retryCalendar()" /> `,
})
export class CalendarLoadError {
  protected readonly data = inject(CalendarData);
}
