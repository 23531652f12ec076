import {
  Component,
  type ElementRef,
  afterRenderEffect,
  computed,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import type { Observable } from 'rxjs';
import type { Booking, BookingStatusBody } from '../../../../../contract/calendar.ts';
import { CALENDAR_NOTE_MAX } from '../../../../../contract/limits.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { errorCode } from '../../../core/http/http.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { quoted } from '../../../domain/short-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { IconButton } from '../../../ui/icon-button.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Menu, MenuItem } from '../../../ui/menu.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { TextArea } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import { Well } from '../../../ui/well.ts';
import { DepositNoteWidget } from '../../artist-requests/deposit-note.ts';
import { CalendarData } from '../calendar-data.ts';
import { CalendarTime } from '../calendar-time.ts';
import type { CalendarItem } from '../days/items.ts';
import { Moves } from '../moving/moves.ts';
import { OpenSheet } from '../open-sheet.ts';
import { type BookingAction, type BookingMenuItem, buildBookingVm, isBooking } from './booking-view.ts';

const NEW_STATUS: Partial<Record<BookingAction, BookingStatusBody['status']>> = {
  confirm: 'CONFIRMED',
  complete: 'COMPLETED',
  cancel: 'CANCELLED',
};

/** Details of a calendar block, with the client, the artist's note and all available actions. */
@Component({
  selector: 'vl-cal-booking-sheet',
  imports: [
    BadgeLabel,
    Button,
    Callout,
    DepositNoteWidget,
    ErrorState,
    IconButton,
    LoadingRow,
    Menu,
    MenuItem,
    RouterLink,
    Sheet,
    SheetTitle,
    TextArea,
    Tr,
    Well,
  ],
  templateUrl: './booking-sheet.html',
  styleUrl: './booking-sheet.css',
})
export class BookingSheet {
  readonly item = input.required<CalendarItem>();

  private readonly api = inject(ArtistApi);
  private readonly router = inject(Router);
  private readonly time = inject(CalendarTime);
  private readonly data = inject(CalendarData);
  protected readonly back = inject(BackNavigationService);
  private readonly moves = inject(Moves);
  protected readonly sheets = inject(OpenSheet);

  protected readonly isBooking = computed(() => isBooking(this.item()));
  protected readonly bookingDetail = new ServerResource(() =>
    this.isBooking() ? this.api.booking(this.item().id) : null,
  );
  protected readonly writing = new Mutation();
  protected readonly bookingVm = computed(() =>
    buildBookingVm(this.item(), this.bookingDetail.value(), this.time.now()),
  );

  protected readonly openMenu = signal<'actions' | 'contacts' | null>(null);
  /** The action that the next tap confirms. Cancelling and deleting need two taps. */
  protected readonly armed = signal<BookingAction | null>(null);
  protected readonly editedNote = signal<string | null>(null);
  private readonly noteBefore = signal('');
  /** The note from another device, if it was changed there while the artist is editing it here. */
  protected readonly newerNote = computed(() => {
    const { note } = this.bookingVm();
    return note && ![this.noteBefore(), this.editedNote()?.trim()].includes(note) ? quoted(note) : null;
  });
  private readonly noteField = viewChild<ElementRef<HTMLElement>>('note');

  protected readonly noteId = uniqueId('cal-note');
  protected readonly longestNote = CALENDAR_NOTE_MAX;

  constructor() {
    afterRenderEffect(() => this.noteField()?.nativeElement.focus());
  }

  protected labelOf({ id, label }: BookingMenuItem): string {
    if (this.armed() !== id) return translate(label);
    if (id === 'delete') return translate('Tocca ancora: la elimini per sempre');
    return this.bookingVm().cancelNotice
      ? translate('Tocca ancora: il cliente viene avvisato')
      : translate('Tocca ancora per cancellarlo');
  }

  protected pick(action: BookingAction): void {
    const { id } = this.item();
    if (this.writing.busy()) return;
    if ((action === 'cancel' || action === 'delete') && this.armed() !== action) {
      this.armed.set(action);
      return;
    }
    const status = NEW_STATUS[action];
    if (status) {
      const fallback = msg('Non siamo riusciti a salvarlo. Controlla la connessione e riprova.');
      this.write(this.api.setBookingStatus(id, status), msg('salvare l’appuntamento di {name}'), fallback);
    } else if (action === 'delete') {
      const fallback = msg('Non siamo riusciti a eliminarla. Controlla la connessione e riprova.');
      this.write(this.api.deleteBooking(id), msg('eliminare l’appuntamento di {name}'), fallback);
    } else if (action === 'duration') {
      this.move('resize');
    } else {
      this.noteBefore.set(this.bookingVm().note);
      this.editedNote.set(this.noteBefore());
      this.openMenu.set(null);
    }
  }

  protected onUnblock(): void {
    const fallback = msg('Non siamo riusciti a togliere il blocco. Riprova.');
    this.write(this.api.unblockTime(this.item().id), msg('togliere il blocco'), fallback);
  }

  private write(request: Observable<void>, task: string, fallback: string): void {
    this.writing.send(request, {
      task,
      values: { name: this.item().label },
      fallback,
      stored: () => this.data.reload(),
      done: () => this.sheets.close(),
    });
  }

  protected onDepositNoted(): void {
    this.bookingDetail.refresh();
    this.data.reload();
  }

  protected onSaveNote(text: string): void {
    const body = { notes: text.trim() || null, from: this.bookingVm().note };
    const fallback = msg('La nota non è stata salvata. Riprova: quello che hai scritto resta qui.');
    this.writing.send(this.api.setBookingNotes(this.item().id, body), {
      task: msg('salvare la nota di {name}'),
      values: { name: this.item().label },
      fallback,
      // The server's message asks the user to reload the page, which would lose the typed text. The newer
      // note is loaded in the background anyway.
      failed: (error) => (errorCode(error) === 'STATE_CHANGED' ? () => translate(fallback) : undefined),
      done: (booking) => {
        this.bookingDetail.set(booking);
        this.editedNote.set(null);
      },
    });
  }

  protected bookNext(after: Booking): void {
    this.sheets.show({ name: 'nuovaprenot', at: null, after });
  }

  protected move(kind: 'move' | 'resize'): void {
    this.sheets.close();
    this.moves.enterMoveMode(this.item(), kind);
  }

  protected onMessage(): void {
    const { threadOf } = this.bookingVm();
    if (!threadOf) {
      this.toggle('contacts');
      return;
    }
    this.sheets.close();
    void this.router.navigate(['/artista/richieste', threadOf, 'conversazione'], {
      queryParams: this.back.from(),
    });
  }

  protected toggle(menu: 'actions' | 'contacts'): void {
    this.openMenu.update((open) => (open === menu ? null : menu));
  }
}
