import { Component, DestroyRef, computed, inject, input, signal } from '@angular/core';
import { map, tap } from 'rxjs';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { Reading } from '../../../core/reading.ts';
import { UndoHistory } from '../../../core/navigation/undo-history.ts';
import { DAY_MIN, minutesOfDay, toDateKey } from '../../../domain/day-keys.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { Failure } from '../../../ui/failure.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Tr } from '../../../ui/tr.ts';
import { bookedNote } from '../booked-note.ts';
import { studioPageContext } from '../page-context.ts';
import { type CounterFreeView, counterView } from './counter-texts.ts';
import { type Taking, WalkInSheet } from './walk-in-sheet.ts';

const COUNTER_POLL_MS = 60_000;

/** The reception's answer to somebody who walks in: who is free now, for how long, and a button that books them. */
@Component({
  selector: 'vl-page-studio-banco',
  imports: [Button, Callout, Card, Failure, ListGroup, ListRow, LoadingRow, SectionTitle, Tr, WalkInSheet],
  templateUrl: './banco.html',
  styleUrl: './banco.css',
  host: { class: 'vl-page' },
})
export class StudioCounterPage {
  readonly id = input.required<string>();

  private readonly api = inject(StudiosApi);
  private readonly context = studioPageContext(this.id);

  private readonly deviceTime = signal(Date.now());
  protected readonly counter = new Reading(
    () =>
      this.api.counter(this.id()).pipe(
        tap(() => this.deviceTime.set(Date.now())),
        // The clock on the wall is the server's, however wrong this device's own may be.
        map((snapshot) => ({ snapshot, skew: (Date.parse(snapshot.now) || Date.now()) - Date.now() })),
      ),
    msg('Non riusciamo a vedere chi è libero. Controlla la connessione e riprova.'),
  );
  protected readonly view = computed(() => {
    const answer = this.counter.value();
    return answer && counterView(answer.snapshot, this.deviceTime() + answer.skew);
  });
  protected readonly zone = computed(() => this.counter.value()?.snapshot.timezone || this.context.tz());

  /** Whom somebody is being given to. */
  protected readonly taking = signal<Taking | null>(null);
  protected readonly booked = bookedNote();

  constructor() {
    new UndoHistory();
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

  /** Whoever gave up may have learnt that somebody else was faster. */
  protected close(): void {
    this.taking.set(null);
    this.counter.refresh();
  }
}
