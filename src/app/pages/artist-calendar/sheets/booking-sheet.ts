import { Component, computed, effect, inject, linkedSignal, untracked } from '@angular/core';
import { Router } from '@angular/router';
import type { Observable } from 'rxjs';
import type { BookingStatusBody } from '../../../../../contract/calendar.ts';
import { CALENDAR_NOTE_MAX } from '../../../../../contract/limits.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { ORIGIN_PARAM } from '../../../core/back-navigation.ts';
import { Reading } from '../../../core/reading.ts';
import { Sending } from '../../../core/sending.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Failure } from '../../../ui/failure.ts';
import { IconButton } from '../../../ui/icon-button.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Menu, MenuItem } from '../../../ui/menu.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { TextArea } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import { Well } from '../../../ui/well.ts';
import { CalendarData } from '../calendar-data.ts';
import { CalendarSelection } from '../calendar-selection.ts';
import { CalendarTime } from '../calendar-time.ts';
import { Moves } from '../moving/moves.ts';
import { OpenSheet } from '../open-sheet.ts';
import { type BookingAction, type BookingMenuItem, buildBookingVm, isBooking } from './booking-view.ts';

const NEW_STATUS: Partial<Record<BookingAction, BookingStatusBody['status']>> = {
  confirm: 'CONFIRMED',
  complete: 'COMPLETED',
  cancel: 'CANCELLED',
};

/** A block of the calendar from near: who comes, the artist's note, and all that can be done about it. */
@Component({
  selector: 'vl-cal-booking-sheet',
  imports: [
    BadgeLabel,
    Button,
    Callout,
    Failure,
    IconButton,
    LoadingRow,
    Menu,
    MenuItem,
    Sheet,
    SheetContent,
    SheetTitle,
    TextArea,
    Tr,
    Well,
  ],
  templateUrl: './booking-sheet.html',
  styleUrl: './booking-sheet.css',
})
export class BookingSheet {
  private readonly api = inject(ArtistApi);
  private readonly router = inject(Router);
  private readonly time = inject(CalendarTime);
  private readonly data = inject(CalendarData);
  private readonly selection = inject(CalendarSelection);
  private readonly moves = inject(Moves);
  protected readonly sheets = inject(OpenSheet);

  protected readonly bookingItem = computed(() => this.sheets.of('prenotazione')?.item ?? null);
  protected readonly isBooking = computed(() => {
    const item = this.bookingItem();
    return item !== null && isBooking(item);
  });
  protected readonly bookingDetail = new Reading(() => {
    const item = this.bookingItem();
    return item && isBooking(item) ? this.api.booking(item.id) : null;
  }, msg('Controlla la connessione e riprova.'));
  protected readonly writing = new Sending();
  protected readonly bookingVm = computed(() => {
    const item = this.bookingItem();
    return item && buildBookingVm(item, this.bookingDetail.value(), this.time.now());
  });

  // All of it begins anew with another block.
  protected readonly openMenu = linkedSignal<unknown, 'actions' | 'contacts' | null>({
    source: this.bookingItem,
    computation: () => null,
  });
  /** What the next tap does for good. */
  protected readonly armed = linkedSignal<unknown, BookingAction | null>({
    source: this.bookingItem,
    computation: () => null,
  });
  protected readonly editedNote = linkedSignal<unknown, string | null>({
    source: this.bookingItem,
    computation: () => null,
  });

  protected readonly noteId = uniqueId('cal-note');
  protected readonly longestNote = CALENDAR_NOTE_MAX;

  constructor() {
    effect(() => {
      this.bookingItem();
      untracked(() => this.writing.reset());
    });
  }

  protected labelOf({ id, label }: BookingMenuItem): string {
    if (this.armed() !== id) return translate(label);
    if (id === 'delete') return translate('Tocca ancora: la elimini per sempre');
    return this.bookingVm()?.cancelNotice
      ? translate('Tocca ancora: il cliente viene avvisato')
      : translate('Tocca ancora per cancellarlo');
  }

  protected pick(action: BookingAction): void {
    const item = this.bookingItem();
    if (!item || this.writing.busy()) return;
    if ((action === 'cancel' || action === 'delete') && this.armed() !== action) {
      this.armed.set(action);
      return;
    }
    const status = NEW_STATUS[action];
    if (status) {
      const fallback = msg('Non siamo riusciti a salvarlo. Controlla la connessione e riprova.');
      this.write(this.api.setBookingStatus(item.id, status), fallback);
    } else if (action === 'delete') {
      const fallback = msg('Non siamo riusciti a eliminarla. Controlla la connessione e riprova.');
      this.write(this.api.deleteBooking(item.id), fallback);
    } else if (action === 'duration') {
      this.move('resize');
    } else {
      this.editedNote.set(this.bookingVm()?.note ?? '');
      this.openMenu.set(null);
    }
  }

  protected onUnblock(): void {
    const item = this.bookingItem();
    if (item)
      this.write(this.api.unblockTime(item.id), msg('Non siamo riusciti a togliere il blocco. Riprova.'));
  }

  private write(request: Observable<void>, fallback: string): void {
    this.writing.send(request, {
      fallback,
      stored: () => this.data.reload(),
      done: () => this.sheets.close(),
    });
  }

  protected onSaveNote(text: string): void {
    const item = this.bookingItem();
    if (!item) return;
    this.writing.send(this.api.setBookingNotes(item.id, text.trim() || null), {
      fallback: msg('La nota non è stata salvata. Riprova: quello che hai scritto resta qui.'),
      done: (booking) => {
        this.bookingDetail.set(booking);
        this.editedNote.set(null);
      },
    });
  }

  protected move(kind: 'move' | 'resize'): void {
    const item = this.bookingItem();
    this.sheets.close();
    if (item) this.moves.enterMoveMode(item, kind);
  }

  protected onMessage(): void {
    const { threadOf = null } = this.bookingVm() ?? {};
    if (!threadOf) {
      this.toggle('contacts');
      return;
    }
    const giorno = this.selection.selected();
    const here = this.router.createUrlTree(['/artista/calendario'], {
      queryParams: { giorno, vista: this.selection.view() },
    });
    this.sheets.close();
    void this.router.navigate(['/artista/richieste', threadOf, 'conversazione'], {
      queryParams: { [ORIGIN_PARAM]: this.router.serializeUrl(here) },
    });
  }

  protected toggle(menu: 'actions' | 'contacts'): void {
    this.openMenu.update((open) => (open === menu ? null : menu));
  }
}
