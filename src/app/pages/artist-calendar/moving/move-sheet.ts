import { Component, computed, inject, input, signal } from '@angular/core';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { calendarConflictError, errorCode, httpStatus } from '../../../core/http/http.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import {
  type BookingClash,
  OVERLAP_TITLE,
  artistConflictClash,
} from '../../../domain/bookings/booking-clashes.ts';
import { columnDayLabel, noonOfKey } from '../../../domain/dates/calendar-days.ts';
import { type CalendarSlot, slotInstant } from '../../../domain/dates/calendar-slots.ts';
import { formatWeekdayDateUpper } from '../../../domain/dates/date-texts.ts';
import { formatClock } from '../../../domain/dates/times.ts';
import { formatHours } from '../../../domain/measures.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Toggle, ToggleRow } from '../../../ui/toggle.ts';
import { Tr } from '../../../ui/tr.ts';
import { Well } from '../../../ui/well.ts';
import { CalendarData } from '../calendar-data.ts';
import { CalendarTime } from '../calendar-time.ts';
import { hasBegun, hearsOfChanges } from '../sheets/booking-view.ts';
import { Moves, type PendingMove } from './moves.ts';
import { pendingKind } from './places.ts';

type DayLabel = typeof columnDayLabel;
const startText = ({ day, startMin }: CalendarSlot, dayLabel: DayLabel) =>
  joinParts(dayLabel(day), formatClock(startMin));
const lengthText = ({ durationMin }: CalendarSlot) => formatHours(durationMin / 60);
const wholeText = (slot: CalendarSlot, dayLabel: DayLabel) =>
  joinParts(startText(slot, dayLabel), lengthText(slot));

/** "VEN 5", or "VEN 5 mar" if the month changes. */
const dayLabelOf = (from: CalendarSlot, to: CalendarSlot): DayLabel =>
  from.day.slice(0, 7) === to.day.slice(0, 7)
    ? columnDayLabel
    : (day) => formatWeekdayDateUpper(noonOfKey(day), 'UTC');

/**
 * Returns the confirmation question. With the arrow keys, a single move can change both the start and the
 * length, so there is a question for that too.
 */
function questionOf(from: CalendarSlot, to: CalendarSlot) {
  if (pendingKind(from, to) === 'resize')
    return { question: msg('Modificare la durata?'), write: lengthText };
  return from.durationMin === to.durationMin
    ? { question: msg('Spostare l’appuntamento?'), write: startText }
    : { question: msg('Spostare l’appuntamento e cambiarne la durata?'), write: wholeText };
}

/**
 * Shown if the appointment was changed elsewhere. The calendar is reloaded in the background, so the artist
 * only has to cancel.
 */
const CHANGED_MEANWHILE = msg(
  'Nel frattempo l’appuntamento è cambiato. Annulla: nel calendario lo vedi com’è adesso.',
);

/** HTTP statuses for which a retry would fail again. */
const FINAL = [400, 403, 404];

/** Asks the artist to confirm a move or a new length, and whether to notify the client. */
@Component({
  selector: 'vl-cal-sposta-sheet',
  imports: [Button, Callout, Sheet, SheetTitle, Toggle, ToggleRow, Tr, Well],
  template: `
    <vl-sheet (closed)="cancel()">
      @let move = spostaVm();
      <vl-sheet-title>
        {{ move.question | tr }}
      </vl-sheet-title>
      <p class="vl-p">{{ move.who }}</p>
      <vl-well>
        <dl>
          <div>
            <dt class="vl-overline-sm">{{ 'PRIMA' | tr }}</dt>
            <dd>{{ move.from }}</dd>
          </div>
          <span aria-hidden="true">→</span>
          <div class="is-new">
            <dt class="vl-overline-sm">{{ 'DOPO' | tr }}</dt>
            <dd>{{ move.to }}</dd>
          </div>
        </dl>
      </vl-well>
      @if (!hasBegun()) {
        @if (isUnreachable()) {
          <p class="vl-p-help">
            {{ 'Non ho un indirizzo a cui scrivere al cliente: il nuovo orario glielo dici tu.' | tr }}
          </p>
        } @else {
          <vl-toggle-row font="sheet" [label]="'Avvisa il cliente del nuovo orario' | tr">
            <button vl-toggle [(checked)]="notify"></button>
          </vl-toggle-row>
        }
      }
      @if (clash(); as found) {
        <vl-callout alert [heading]="found.title ?? overlap | tr">
          {{ found.detail }} {{ 'Annulla e scegli un altro orario.' | tr }}
        </vl-callout>
      } @else if (saving.error(); as text) {
        <vl-callout alert [heading]="saving.heading('Spostamento non salvato' | tr)">{{ text }}</vl-callout>
      }
      <button
        type="button"
        vl-button
        block
        [disabled]="saving.busy() || blocking()"
        [attr.aria-busy]="saving.busy() || null"
        (click)="confirmMove()"
      >
        {{ move.isResize ? ('Conferma la durata' | tr) : ('Conferma spostamento' | tr) }}
      </button>
      <button type="button" vl-button="text" block (click)="cancel()">{{ 'Annulla' | tr }}</button>
    </vl-sheet>
  `,
  styles: `
    vl-well,
    vl-toggle-row,
    vl-callout,
    .vl-p-help,
    vl-well ~ [vl-button]:not([vl-button='text']) {
      margin-top: 14px;
    }
    dl {
      display: flex;
      gap: 14px;
      align-items: end;
      justify-content: space-between;
    }
    div {
      flex: 1;
    }
    dd {
      margin-top: 4px;
      color: var(--vl-muted);
      font-size: var(--vl-size-input);
      font-variant-numeric: tabular-nums;
      font-weight: 600;
    }
    .is-new dd {
      color: var(--vl-lime);
    }
    span {
      color: var(--vl-dim);
    }
  `,
})
export class MoveSheet {
  readonly pending = input.required<PendingMove>();

  private readonly api = inject(ArtistApi);
  private readonly time = inject(CalendarTime);
  private readonly data = inject(CalendarData);
  private readonly moves = inject(Moves);

  protected readonly spostaVm = computed(() => {
    const { item, from, to } = this.pending();
    const { question, write } = questionOf(from, to);
    const isResize = pendingKind(from, to) === 'resize';
    const dayLabel = dayLabelOf(from, to);
    return { question, isResize, who: item.label, from: write(from, dayLabel), to: write(to, dayLabel) };
  });
  private readonly booking = new ServerResource(() => this.api.booking(this.pending().item.id));
  protected readonly isUnreachable = computed(() => {
    const booking = this.booking.value();
    return booking !== null && !hearsOfChanges(booking);
  });
  /** True if only the length of a session in progress changes. The client is there, so no notification is needed. */
  protected readonly hasBegun = computed(
    () => this.spostaVm().isResize && hasBegun(this.pending().from, this.time.now()),
  );
  protected readonly notify = signal(true);
  protected readonly saving = new Mutation();
  protected readonly clash = signal<BookingClash | null>(null);
  protected readonly blocking = signal(false);
  protected readonly overlap = OVERLAP_TITLE;

  protected confirmMove(): void {
    if (this.saving.busy()) return;
    const { item, from, to } = this.pending();
    const zone = this.time.tz();
    const timeOf = (slot: CalendarSlot) => ({
      startsAt: slotInstant(slot, zone),
      durationMin: slot.durationMin,
    });
    const notify = this.notify() && !this.hasBegun();
    this.clash.set(null);
    this.blocking.set(false);
    this.saving.send(this.api.rescheduleBooking(item.id, { ...timeOf(to), notify, from: timeOf(from) }), {
      task: msg('spostare l’appuntamento di {name}'),
      values: { name: item.label },
      fallback: msg('Non siamo riusciti a salvarlo. Controlla la connessione e riprova.'),
      stored: () => {
        this.moves.keepPending();
        this.data.reload();
      },
      failed: (error) => {
        const conflict = calendarConflictError(error)?.conflict;
        if (conflict) this.clash.set(artistConflictClash(conflict, to, zone, this.data.bufferMin()));
        const isOutdated = errorCode(error) === 'STATE_CHANGED';
        this.blocking.set(Boolean(conflict) || isOutdated || FINAL.includes(httpStatus(error) ?? 0));
        return isOutdated ? () => translate(CHANGED_MEANWHILE) : undefined;
      },
    });
  }

  /** Does nothing while the request is in flight, because the server may already have moved the appointment. */
  protected cancel(): void {
    if (!this.saving.busy()) this.moves.cancelPending();
  }
}
