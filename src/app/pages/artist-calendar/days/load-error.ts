import { Component, inject } from '@angular/core';
import { Failure } from '../../../ui/failure.ts';
import { Tr } from '../../../ui/tr.ts';
import { CalendarData } from '../calendar-data.ts';

/** Shown instead of the days if they can't be loaded. */
@Component({
  selector: 'vl-cal-load-error',
  imports: [Failure, Tr],
  template: `
    <vl-failure [heading]="'Calendario non caricato' | tr" (retry)="data.retryCalendar()">
      {{ 'Controlla la connessione e riprova.' | tr }}
    </vl-failure>
  `,
})
export class CalendarLoadError {
  protected readonly data = inject(CalendarData);
}
