import { Component, DestroyRef, computed, inject, input, signal } from '@angular/core';
import { map, tap } from 'rxjs';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { DAY_MIN, minutesOfDay, toDateKey } from '../../../domain/dates/day-keys.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Tr } from '../../../ui/tr.ts';
import { bookedNote } from '../booked-note.ts';
import { studioPageContext } from '../page-context.ts';
import { type CounterFreeView, counterView } from './counter-texts.ts';
import { type Taking, WalkInSheet } from './walk-in-sheet.ts';

const COUNTER_POLL_MS = 60_000;

/** Page for the front desk. Shows who is free now and for how long, and lets staff book walk-in clients. */
@Component({
  selector: 'vl-page-studio-banco',
  imports: [Button, Callout, Card, ErrorState, ListGroup, ListRow, LoadingRow, SectionTitle, Tr, WalkInSheet],
  templateUrl: './banco.html',
  styleUrl: './banco.css',
  host: { class: 'vl-page' },
})
export class StudioCounterPage {
  readonly id = input.required<string>();

  private readonly api = inject(StudiosApi);
  private readonly context = studioPageContext(this.id);

  private readonly deviceTime = signal(Date.now());
  protected readonly counter = new ServerResource(
    () =>
      this.api.counter(this.id()).pipe(
        tap(() => this.deviceTime.set(Date.now())),
        // Show the server's time, because the clock of this device may be wrong.
        map((snapshot) => ({ snapshot, skew: (Date.parse(snapshot.now) || Date.now()) - Date.now() })),
      ),
    msg('Non riusciamo a vedere chi è libero. Controlla la connessione e riprova.'),
  );
  protected readonly view = computed(() => {
    const answer = this.counter.value();
    return answer && counterView(answer.snapshot, this.deviceTime() + answer.skew);
  });
  protected readonly zone = computed(() => this.counter.value()?.snapshot.timezone || this.context.tz());

  /** The free artist for whom the booking sheet is open. */
  protected readonly taking = signal<Taking | null>(null);
  protected readonly booked = bookedNote();

  constructor() {
    new InPageHistory();
    const clock = setInterval(() => {
      this.deviceTime.set(Date.now());
      if (this.counter.state() !== 'loading') this.counter.refresh();
    }, COUNTER_POLL_MS);
    inject(DestroyRef).onDestroy(() => clearInterval(clock));
  }

  protected take({ person }: CounterFreeView): void {
    const now = Date.now() + (this.counter.value()?.skew ?? 0);
    const zone = this.zone();
    const today = toDateKey(zone, now);
    const endsToday = toDateKey(zone, person.freeUntil) === today;
    this.taking.set({
      person,
      today,
      fromMin: minutesOfDay(zone, now),
      untilMin: endsToday ? minutesOfDay(zone, person.freeUntil) : DAY_MIN,
    });
  }

  protected readonly confirm = (taking: Taking, client: string): void => {
    this.booked.show(client, taking.person.name);
    if (this.taking() === taking) this.taking.set(null);
    this.counter.refresh();
  };

  /** Reloads the page when the user gives up booking: a conflict may have shown that the page is outdated. */
  protected close(): void {
    this.taking.set(null);
    this.counter.refresh();
  }
}
