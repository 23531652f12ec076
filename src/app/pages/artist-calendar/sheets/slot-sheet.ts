import { Component, computed, inject, input, signal } from '@angular/core';
import type { OpenSlotClaim } from '../../../../../contract/calendar.ts';
import { switchMap } from 'rxjs';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { calendarConflictError } from '../../../core/http/http.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { chunkRows, VirtualRows } from '../../../core/lists/virtual-rows.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { OVERLAP_TITLE, artistConflictClash } from '../../../domain/bookings/booking-clashes.ts';
import { isPastSlot, slotInstant } from '../../../domain/dates/calendar-slots.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { CalendarData } from '../calendar-data.ts';
import { CalendarTime } from '../calendar-time.ts';
import type { CalendarItem } from '../days/items.ts';
import { OpenSheet } from '../open-sheet.ts';
import { itemWhenLine } from './booking-view.ts';
import { SlotCandidateCard } from './slot-candidate-card.ts';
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
    ErrorState,
    LoadingRow,
    SectionTitle,
    Sheet,
    SheetTitle,
    SlotCandidateCard,
    Tr,
    VirtualRows,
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

  protected readonly details = new ServerResource(() => this.api.openSlot(this.item().id));
  protected readonly claims = new ServerResource(() => this.api.openSlotClaims(this.item().id));
  protected readonly matches = new ServerResource(() => this.api.openSlotMatches(this.item().id));
  protected readonly claimViews = computed(() =>
    this.claims.value()?.map((claim) => claimView(claim, Date.now(), this.time.tz())),
  );
  protected readonly matchViews = computed(() =>
    this.matches.value()?.flatMap((match) => matchView(match) ?? []),
  );

  protected readonly writing = new Mutation();
  /** The action that the next tap confirms: `WITHDRAW`, or the id of the claim that gets the slot. */
  protected readonly armed = signal<string | null>(null);
  protected readonly withdrawKey = WITHDRAW;
  protected readonly chunkRows = chunkRows;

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
