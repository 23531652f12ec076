import { Component, computed, inject, input, signal } from '@angular/core';
import type { OpenSlotClaim } from '../../../../../contract/calendar.ts';
import { switchMap } from 'rxjs';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { calendarConflictError } from '../../../core/http/http.ts';
import { Reading } from '../../../core/server-state/reading.ts';
import { groupsInReach, RowsInReach } from '../../../core/lists/rows-in-reach.ts';
import { Sending } from '../../../core/server-state/sending.ts';
import { OVERLAP_TITLE, artistConflictClash } from '../../../domain/bookings/booking-clashes.ts';
import { isPastSlot, slotInstant } from '../../../domain/dates/calendar-slots.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { Failure } from '../../../ui/failure.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { CalendarData } from '../calendar-data.ts';
import { CalendarTime } from '../calendar-time.ts';
import type { CalendarItem } from '../days/items.ts';
import { OpenSheet } from '../open-sheet.ts';
import { itemWhenLine } from './booking-view.ts';
import { SlotMatch } from './slot-match.ts';
import { type ClaimView, claimView, matchView } from './slot-view.ts';

const WITHDRAW = 'withdraw';

/** Details of an open slot: who has asked for it, who else would fit, and a button to withdraw it. */
@Component({
  selector: 'vl-cal-slot-sheet',
  imports: [
    BadgeLabel,
    Button,
    Callout,
    Card,
    Failure,
    LoadingRow,
    RowsInReach,
    SectionTitle,
    Sheet,
    SheetTitle,
    SlotMatch,
    Tr,
  ],
  templateUrl: './slot-sheet.html',
  styleUrls: ['./slot-cards.css', './slot-sheet.css'],
})
export class SlotSheet {
  readonly item = input.required<CalendarItem>();

  private readonly api = inject(ArtistApi);
  private readonly time = inject(CalendarTime);
  private readonly data = inject(CalendarData);
  protected readonly sheets = inject(OpenSheet);

  protected readonly whenLine = computed(() => itemWhenLine(this.item()));
  protected readonly isPast = computed(() => isPastSlot(this.item(), this.time.today(), this.time.nowMin()));

  protected readonly details = new Reading(
    () => this.api.openSlot(this.item().id),
    msg('Controlla la connessione e riprova.'),
  );
  protected readonly claims = new Reading(
    () => this.api.openSlotClaims(this.item().id),
    msg('Controlla la connessione e riprova.'),
  );
  protected readonly matches = new Reading(
    () => this.api.openSlotMatches(this.item().id),
    msg('Controlla la connessione e riprova.'),
  );
  protected readonly claimViews = computed(() =>
    this.claims.value()?.map((claim) => claimView(claim, Date.now(), this.time.tz())),
  );
  protected readonly matchViews = computed(() =>
    this.matches.value()?.flatMap((match) => matchView(match) ?? []),
  );

  protected readonly writing = new Sending();
  /** What the next tap confirms: the id of the claim that gets the slot, or `WITHDRAW`. */
  protected readonly armed = signal<string | null>(null);
  protected readonly withdrawKey = WITHDRAW;
  protected readonly inReach = groupsInReach;

  /** Returns true on the second tap. The first one only asks for confirmation. */
  private isSure(key: string): boolean {
    const isArmed = this.armed() === key;
    this.armed.set(isArmed ? null : key);
    return isArmed;
  }

  protected giveSlot({ source }: ClaimView): void {
    const slot = this.item();
    if (this.isPast() || this.writing.busy() || !this.isSure(source.id)) return;
    const zone = this.time.tz();
    let isBooked = false;
    const book = this.api.createBooking({
      ...contactsOf(source),
      startsAt: slotInstant(slot, zone),
      durationMin: slot.durationMin,
      status: 'CONFIRMED',
    });
    const fill = switchMap(() => {
      isBooked = true;
      return this.api.closeOpenSlot(slot.id, 'FILLED');
    });
    this.writing.send(book.pipe(fill), {
      task: msg('prenotare {name} e ritirare il posto libero'),
      values: { name: source.name.trim() },
      fallback: msg('Non siamo riusciti a prenotarlo. Controlla la connessione e riprova.'),
      stored: () => this.data.reload(),
      done: () => this.sheets.close(),
      failed: (error) => {
        if (isBooked) {
          this.data.reload();
          return () => translate('Prenotato, ma il posto è ancora pubblicato: ritiralo qui sotto.');
        }
        const conflict = calendarConflictError(error)?.conflict;
        if (!conflict) return undefined;
        const clash = artistConflictClash(conflict, slot, zone, this.data.bufferMin());
        return () => clash.detail ?? translate(OVERLAP_TITLE);
      },
    });
  }

  protected withdrawSlot(): void {
    if (this.writing.busy() || !this.isSure(WITHDRAW)) return;
    this.writing.send(this.api.deleteOpenSlot(this.item().id), {
      task: msg('ritirare il posto libero'),
      fallback: msg('Non siamo riusciti a ritirare il posto. Riprova.'),
      stored: () => this.data.reload(),
      done: () => this.sheets.close(),
    });
  }
}

const contactsOf = ({ name, email, phone }: OpenSlotClaim) => ({
  clientName: name.trim(),
  clientEmail: email?.trim() || null,
  clientPhone: phone?.trim() || null,
});
