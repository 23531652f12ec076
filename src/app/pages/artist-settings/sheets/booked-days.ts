import { Component, computed, inject, input } from '@angular/core';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { toDateKey, type DateKey } from '../../../domain/dates/day-keys.ts';
import { Callout } from '../../../ui/callout.ts';
import { Tr } from '../../../ui/tr.ts';
import { outsideRows } from '../hours/outside-appointments.ts';
import { SettingsDesk } from '../settings/settings-desk.ts';

/** Warning that lists the appointments in these periods. */
@Component({
  selector: 'vl-settings-booked-days',
  imports: [Callout, Tr],
  template: `
    @if (rows().length) {
      <vl-callout tone="warn" alert [heading]="'In questi giorni hai già appuntamenti' | tr">
        @for (row of rows(); track row.id) {
          <div>{{ row.who }} · {{ row.when }}</div>
        }
        {{ 'Restano in calendario: se non ci sarai, spostali tu.' | tr }}
      </vl-callout>
    }
  `,
})
export class BookedDays {
  /** First and last day of each period. */
  readonly periods = input.required<readonly (readonly [DateKey | '', DateKey | ''])[]>();

  private readonly api = inject(ArtistApi);
  private readonly desk = inject(SettingsDesk);
  /** All upcoming appointments: the server returns them when it checks a week without working days. */
  private readonly coming = new ServerResource(() => this.api.checkSchedule({ rules: [] }));
  readonly rows = computed(() => {
    const tz = this.desk.tz();
    const meanwhile = this.coming
      .value()
      ?.outside.filter(({ startsAt, endsAt }) =>
        this.periods().some(
          ([from, to]) => from && to && toDateKey(tz, endsAt) >= from && toDateKey(tz, startsAt) <= to,
        ),
      );
    return outsideRows(meanwhile ?? [], tz);
  });
}
