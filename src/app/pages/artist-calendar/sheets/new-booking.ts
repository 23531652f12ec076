import { Component, computed, effect, inject, input, signal, untracked } from '@angular/core';
import { takeUntilDestroyed, toObservable } from '@angular/core/rxjs-interop';
import { RouterLink } from '@angular/router';
import { EMPTY, type Observable, catchError, debounceTime, filter, switchMap } from 'rxjs';
import type { Booking, KnownClient, OpenSlot } from '../../../../../contract/calendar.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { calendarConflictError, httpStatus, isNoResponseError } from '../../../core/http/http.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { type BookingClash, artistConflictClash } from '../../../domain/bookings/booking-clashes.ts';
import {
  type BookingDraft,
  artistBookingRequest,
  newBookingDraft,
} from '../../../domain/bookings/booking-draft.ts';
import {
  BOOKING_SAVE_ERROR,
  CALENDAR_FORM_OPTIONS,
  bookingFormOptions,
  placeDraftAtFirstFree,
} from '../../../domain/bookings/booking-options.ts';
import { DAY_MIN, addDaysToKey, toDateKey } from '../../../domain/dates/day-keys.ts';
import {
  SHORTEST_SEARCH,
  describeClientMatches,
  findLinkedClient,
  knownClientKey,
} from '../../../domain/bookings/known-clients.ts';
import { formatMoney } from '../../../domain/money.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { NuovaprenotSheet } from '../../../ui/nuovaprenot-sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { formState } from '../../../ui/form-state.ts';
import { CalendarData } from '../calendar-data.ts';
import { CalendarItems } from '../calendar-items.ts';
import { CalendarSelection } from '../calendar-selection.ts';
import { CalendarTime } from '../calendar-time.ts';
import { dayHours, dayHoursOrWeek } from '../days/hours.ts';
import { openSlotItem } from '../days/items.ts';
import { type NewBookingOpening, OpenSheet } from '../open-sheet.ts';

const SEARCH_DELAY_MS = 250;
const TASKS = {
  booking: msg('prenotare l’appuntamento di {name}'),
  block: msg('bloccare l’orario in calendario'),
  slot: msg('pubblicare il posto libero'),
};

/** How many days ahead to look for free time, and how many the date picker allows. */
const SEARCHED_DAYS = 14;
const DATE_PICKER_DAYS = 730;

/** Days from one session to the next, so that the skin can heal. */
const HEALING_DAYS = 21;

const clientOf = ({ clientName, client, submissionId, title, startsAt }: Booking): KnownClient => ({
  name: clientName,
  email: client.email,
  phone: client.phone,
  submissionId,
  project: { title, zones: [], styles: [] },
  projectCount: 1,
  lastAppointmentAt: startsAt,
});

/** Sheet for adding an appointment, blocked time or an open slot to the artist's calendar. */
@Component({
  selector: 'vl-cal-new-booking',
  imports: [Button, NuovaprenotSheet, RouterLink, Tr],
  template: `
    <vl-nuovaprenot-sheet
      linkable
      [(draft)]="npDraft"
      [options]="npOpts()"
      [busy]="items.npBusy()"
      [conflict]="npConflict()"
      [clients]="matches()"
      [now]="time.now()"
      [saving]="saving.busy()"
      [error]="saving.error()"
      [errorTitle]="saving.heading('Prenotazione non salvata' | tr)"
      (book)="onBook($event)"
      (closed)="sheets.close()"
    >
      @if (npDraft().kind === 'bloccato') {
        <a vl-button="link" routerLink="/artista/impostazioni/disponibilita" [queryParams]="back.from()">
          {{ 'Ferie o giorni interi? Si segnano in Disponibilità' | tr }}
        </a>
      }
      @if (depositText(); as text) {
        <p class="vl-p-help">{{ text }}</p>
      }
    </vl-nuovaprenot-sheet>
  `,
  styles: `
    .vl-p-help {
      margin-block: 12px 18px;
    }
  `,
})
export class NewBooking {
  readonly opening = input.required<NewBookingOpening>();
  /** The artist's usual appointment length, in minutes. */
  readonly usualDuration = input.required<number | null>();

  private readonly api = inject(ArtistApi);
  private readonly data = inject(CalendarData);
  private readonly selection = inject(CalendarSelection);
  protected readonly time = inject(CalendarTime);
  protected readonly items = inject(CalendarItems);
  protected readonly sheets = inject(OpenSheet);
  protected readonly back = inject(BackNavigationService);

  /** The client of the previous session, when booking the next one. */
  private readonly returning = computed(() => {
    const { after } = this.opening();
    return after ? clientOf(after) : null;
  });
  protected readonly npDraft = formState(() => this.begin(this.opening()));
  private readonly found = signal<readonly KnownClient[]>([]);
  private readonly clients = computed(() => {
    const [found, returning] = [this.found(), this.returning()];
    const isFound = returning && found.some((client) => knownClientKey(client) === knownClientKey(returning));
    return returning && !isFound ? [returning, ...found] : found;
  });
  protected readonly matches = computed(() => {
    const { name, clientKey = null } = this.npDraft();
    return describeClientMatches(name, this.clients(), this.time.tz(), clientKey);
  });
  protected readonly depositText = computed(() => {
    const draft = this.npDraft();
    const amount = findLinkedClient(draft, this.clients())?.lateDepositCents;
    return amount && draft.kind === 'appuntamento' && draft.state === 'confermato'
      ? translate('«Confermato» dice al cliente che la sua caparra di {amount} è arrivata.', {
          amount: formatMoney(amount),
        })
      : '';
  });
  protected readonly npOpts = computed(() => {
    const [today, draft] = [this.time.today(), this.npDraft()];
    return bookingFormOptions(today, draft, {
      ...CALENDAR_FORM_OPTIONS,
      ...dayHoursOrWeek(draft.day, this.data.hoursSrc()),
      nowMin: this.time.nowMin(),
      pickDay: { max: addDaysToKey(today, DATE_PICKER_DAYS) },
    });
  });

  protected readonly saving = new Mutation();
  protected readonly npConflict = signal<BookingClash | null>(null);

  constructor() {
    effect((onCleanup) => {
      this.data.draftDay.set(this.npDraft().day);
      onCleanup(() => this.data.draftDay.set(null));
    });
    // The week of the next session isn't loaded yet. Look for a free time once it is, unless the artist has changed the
    // draft.
    let initial: BookingDraft | undefined;
    const search = effect(() => {
      const draft = this.npDraft();
      initial ??= draft;
      const isUnchanged = draft === initial;
      if (isUnchanged && !this.data.days().has(draft.day)) return;
      search.destroy();
      if (isUnchanged && this.opening().after) {
        this.npDraft.set(untracked(() => this.begin(this.opening())));
      }
    });
    toObservable(computed(() => this.npDraft().name.trim()))
      .pipe(
        debounceTime(SEARCH_DELAY_MS),
        filter((name) => name.length >= SHORTEST_SEARCH),
        switchMap((name) => this.api.clients(name).pipe(catchError(() => EMPTY))),
        takeUntilDestroyed(),
      )
      .subscribe((clients) => this.found.set(clients));
  }

  /**
   * Starts a draft at the clicked time, or else at the first free time of the selected day, or of the day on
   * which a client can have the next session. Later days are searched only if that day is today.
   */
  private begin({ at, after }: NewBookingOpening): BookingDraft {
    const { today, nowMin } = this.time.now();
    const hours = this.data.hoursSrc();
    const asked = after
      ? addDaysToKey(toDateKey(this.time.tz(), after.startsAt), HEALING_DAYS)
      : this.selection.selected();
    const first = asked > today ? asked : today;
    const returning = this.returning();
    const draft: BookingDraft = {
      ...newBookingDraft(first, {
        ...dayHoursOrWeek(first, hours),
        durationMin: after?.durationMin ?? this.usualDuration(),
      }),
      ...(returning && { name: returning.name, clientKey: knownClientKey(returning) }),
    };
    if (at) return { ...draft, day: at.day, startMin: at.startMin };

    const { openMin } = dayHoursOrWeek(first, hours);
    // Skip guest spots and conventions, unless the artist has selected one of their days.
    const isOneDay = first !== today;
    const away = isOneDay ? [] : this.items.all().filter(({ source }) => source === 'context');
    const unknown = Array.from({ length: SEARCHED_DAYS }, (_, days) => addDaysToKey(first, days))
      .filter((day) => !this.data.days().has(day))
      .map((day) => ({ day, startMin: 0, endMin: DAY_MIN }));
    const busy = [
      ...this.items.npBusy(),
      ...away.map(({ day, startMin, durationMin }) => ({ day, startMin, endMin: startMin + durationMin })),
      ...unknown,
    ];
    const fromOpening = { ...draft, startMin: openMin };
    const placed = placeDraftAtFirstFree(fromOpening, busy, {
      ...CALENDAR_FORM_OPTIONS,
      today,
      nowMin,
      days: isOneDay ? 1 : SEARCHED_DAYS,
      hoursOf: (day) => dayHours(day, hours),
    });
    return placed === fromOpening ? draft : placed;
  }

  protected onBook(draft: BookingDraft): void {
    const zone = this.time.tz();
    const request = artistBookingRequest(draft, zone, findLinkedClient(draft, this.clients()));
    this.saving.send(this.send(request), {
      task: TASKS[request.kind],
      values: { name: draft.name.trim() },
      fallback: BOOKING_SAVE_ERROR,
      stored: () => this.data.reload(),
      done: (published) => {
        if (published) this.sheets.show({ name: 'posto', item: openSlotItem(published, zone) });
        else this.sheets.close();
        this.selection.pick(draft.day);
      },
      failed: (error) => {
        const conflict = calendarConflictError(error)?.conflict;
        if (httpStatus(error) === 429) return undefined;
        if (!conflict) return isNoResponseError(error) ? undefined : () => translate(BOOKING_SAVE_ERROR);
        this.npConflict.set(artistConflictClash(conflict, draft, zone, this.data.bufferMin()));
        this.saving.clearError();
        return undefined;
      },
    });
  }

  private send(request: ReturnType<typeof artistBookingRequest>): Observable<OpenSlot | void> {
    switch (request.kind) {
      case 'booking':
        return this.api.createBooking(request.body);
      case 'block':
        return this.api.blockTime(request.body);
      case 'slot':
        return this.api.publishOpenSlot(request.body);
    }
  }
}
