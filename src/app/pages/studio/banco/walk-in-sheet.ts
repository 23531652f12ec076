import { Component, computed, inject, input, output, signal } from '@angular/core';
import { takeUntilDestroyed, toObservable } from '@angular/core/rxjs-interop';
import { catchError, debounceTime, distinctUntilChanged, map, of, switchMap } from 'rxjs';
import type { KnownClient } from '../../../../../contract/calendar.ts';
import type { AgendaEntry, CounterFree } from '../../../../../contract/studio-agenda.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { studioConflictsError } from '../../../core/http/http.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import {
  type BookingClash,
  type BusyInterval,
  studioConflictClash,
} from '../../../domain/bookings/booking-clashes.ts';
import { type BookingDraft, draftForGap, studioBookingBody } from '../../../domain/bookings/booking-draft.ts';
import { BOOKING_SAVE_ERROR, bookingFormOptions } from '../../../domain/bookings/booking-options.ts';
import {
  SHORTEST_SEARCH,
  describeClientMatches,
  findLinkedClient,
} from '../../../domain/bookings/known-clients.ts';
import { DAY_MIN, type DateKey, minutesOfDay, toDateKey } from '../../../domain/dates/day-keys.ts';
import { formatMinutes } from '../../../domain/dates/times.ts';
import { formatHours } from '../../../domain/measures.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { formState } from '../../../ui/form-state.ts';
import { NuovaprenotSheet } from '../../../ui/nuovaprenot-sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { type CounterWindow, fitCounterLength, counterLengths, counterStarts } from './free-window.ts';

const SEARCH_DELAY_MS = 250;

/** An artist who is free now, with their free time today. */
export interface Taking extends CounterWindow {
  readonly person: CounterFree;
  readonly today: DateKey;
}

/** Books a walk-in client with an artist who is free now. */
@Component({
  selector: 'vl-walk-in-sheet',
  imports: [NuovaprenotSheet, Tr],
  template: `
    <vl-nuovaprenot-sheet
      linkable
      [draft]="draft()"
      (draftChange)="onDraft($event)"
      [options]="options()"
      [clients]="matches()"
      [busy]="busy()"
      [conflict]="conflict()"
      [lead]="lead()"
      [saving]="saving.busy()"
      [error]="saving.error()"
      [errorTitle]="saving.heading('Prenotazione non salvata' | tr)"
      (book)="book($event)"
      (closed)="closed.emit()"
    />
  `,
})
export class WalkInSheet {
  readonly studioId = input.required<string>();
  readonly zone = input.required<string>();
  readonly taking = input.required<Taking>();
  /** Called with the client's name as typed, even if the sheet was closed before the response arrived. */
  readonly booked = input.required<(taking: Taking, client: string) => void>();
  readonly closed = output();

  private readonly api = inject(StudiosApi);

  protected readonly draft = formState(() => beginIn(this.taking()));
  protected readonly options = computed(() => {
    const [taking, draft] = [this.taking(), this.draft()];
    return {
      ...bookingFormOptions(draft.day, draft, { kinds: ['appuntamento'], days: 1 }),
      hours: counterStarts(taking, draft.startMin).map((value) => ({ value, label: formatMinutes(value) })),
      durations: counterLengths(draft.startMin, taking.untilMin).map((value) => ({
        value,
        label: formatHours(value / 60),
      })),
    };
  });
  protected readonly lead = computed(() => {
    const { name, station } = this.taking().person;
    return joinParts(translate('Con {name}', { name }), station?.name);
  });

  /**
   * The artist's appointments, to show conflicts while the form is filled in. If they can't be loaded, only the
   * server reports conflicts.
   */
  private readonly agenda = new ServerResource(() => {
    const { person, today: from } = this.taking();
    return this.api
      .agenda(this.studioId(), { view: 'day', from, memberId: person.memberId })
      .pipe(map(({ columns }) => columns.find(({ memberId }) => memberId === person.memberId)));
  });
  protected readonly busy = computed(() => {
    const { today } = this.taking();
    return (this.agenda.value()?.entries ?? [])
      .filter(({ startsAt }) => toDateKey(this.zone(), startsAt) === today)
      .map((entry) => busyInterval(entry, this.zone()));
  });

  private readonly clients = signal<readonly KnownClient[]>([]);
  protected readonly matches = computed(() => {
    const { name, clientKey } = this.draft();
    return describeClientMatches(name, this.clients(), this.zone(), clientKey);
  });

  protected readonly saving = new Mutation();
  protected readonly conflict = signal<BookingClash | null>(null);

  constructor() {
    toObservable(computed(() => this.draft().name.trim()))
      .pipe(
        debounceTime(SEARCH_DELAY_MS),
        map((name) => (name.length < SHORTEST_SEARCH ? '' : name)),
        // Don't search again while the name only gets longer: the first response already contains every match.
        distinctUntilChanged((asked, name) =>
          asked ? name.toLowerCase().startsWith(asked.toLowerCase()) : !name,
        ),
        switchMap((name) =>
          name ? this.api.clients(this.studioId(), name).pipe(catchError(() => of([]))) : of([]),
        ),
        takeUntilDestroyed(),
      )
      .subscribe((clients) => this.clients.set(clients));
  }

  protected onDraft(draft: BookingDraft): void {
    const isMoved = draft.startMin !== this.draft().startMin;
    this.draft.set(isMoved ? fitted(draft, this.taking()) : draft);
  }

  protected book(draft: BookingDraft): void {
    const taking = this.taking();
    const { memberId, station } = taking.person;
    const seat = { memberId, stationId: station?.id ?? null };
    // Link a known client only if the user has selected them. Linking by name could send the emails to a
    // different client with the same name.
    const client = findLinkedClient(draft, this.clients());
    const body = studioBookingBody(draft, seat, this.zone(), client);
    this.saving.send(this.api.createBooking(this.studioId(), body), {
      task: msg('prenotare l’appuntamento di {name}'),
      values: { name: draft.name.trim() },
      fallback: BOOKING_SAVE_ERROR,
      stored: () => this.booked()(taking, draft.name.trim()),
      failed: (error) => {
        const refusal = studioConflictsError(error);
        if (!refusal?.conflicts.length) return;
        this.conflict.set(studioConflictClash(refusal.conflicts, draft, this.zone()));
        this.saving.clearError();
      },
    });
  }
}

const fitted = (draft: BookingDraft, { untilMin }: CounterWindow): BookingDraft => ({
  ...draft,
  durationMin: fitCounterLength(draft.startMin, draft.durationMin, untilMin),
});

const beginIn = (taking: Taking): BookingDraft =>
  fitted(draftForGap(taking.today, taking.fromMin, taking.untilMin), taking);

function busyInterval({ kind, startsAt, endsAt, clientName }: AgendaEntry, zone: string): BusyInterval {
  const day = toDateKey(zone, startsAt);
  return {
    day,
    startMin: minutesOfDay(zone, startsAt),
    endMin: toDateKey(zone, endsAt) === day ? minutesOfDay(zone, endsAt) : DAY_MIN,
    who: kind === 'BOOKING' ? clientName : null,
    kind: kind === 'BOOKING' ? 'APPOINTMENT' : 'BLOCKED',
  };
}
