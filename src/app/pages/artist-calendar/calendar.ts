import {
  Component,
  computed,
  effect,
  type ElementRef,
  inject,
  input,
  linkedSignal,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed, toObservable, toSignal } from '@angular/core/rxjs-interop';
import { EMPTY, catchError, first, map, of, switchMap } from 'rxjs';
import { ArtistApi } from '../../core/api/artist-api.ts';
import { pollWhileVisible } from '../../core/server-state/polling.ts';
import { STORAGE_KEYS, StorageService } from '../../core/device/storage.ts';
import { InPageHistory } from '../../core/navigation/in-page-history.ts';
import { columnDayLabel, dayAriaLabel, weekOf, weekdayLabel } from '../../domain/dates/calendar-days.ts';
import { parseDateKey, weekdayOfKey } from '../../domain/dates/day-keys.ts';
import { isItalianLocale, msg } from '../../domain/translate.ts';
import { Button } from '../../ui/button.ts';
import { Callout } from '../../ui/callout.ts';
import { Legend, type LegendItem } from '../../ui/legend.ts';
import { OptionButton, Options } from '../../ui/option-buttons.ts';
import { Tr } from '../../ui/tr.ts';
import { UndoBar } from '../../ui/undo-bar.ts';
import { type StripDay, WeekStrip } from '../../ui/week-strip.ts';
import { MissingHours } from '../artist-settings/missing-hours.ts';
import { CalendarData } from './calendar-data.ts';
import { CalendarItems } from './calendar-items.ts';
import { CalendarSelection } from './calendar-selection.ts';
import { CalendarTime } from './calendar-time.ts';
import { DayGrid } from './days/day-grid.ts';
import { hoursLine } from './days/hours.ts';
import { type CalendarItem, openSlotItem } from './days/items.ts';
import { CalendarLoadError } from './days/load-error.ts';
import { MonthGrid } from './days/month-grid.ts';
import { CALENDAR_VIEWS } from './days/calendar-views.ts';
import { GapOffers } from './gaps/gap-offers.ts';
import { OfferSheet } from './gaps/offer-sheet.ts';
import { CalendarGaps } from './gaps/gaps.ts';
import { MoveSheet } from './moving/move-sheet.ts';
import { Moves } from './moving/moves.ts';
import { OpenSheet } from './open-sheet.ts';
import { BookingSheet } from './sheets/booking-sheet.ts';
import { NewBooking } from './sheets/new-booking.ts';
import { SentOffers } from './sheets/sent-offers.ts';
import { SlotSheet } from './sheets/slot-sheet.ts';

const TIP_KEY = STORAGE_KEYS.calendarTip;

const CALENDAR_LEGEND: readonly LegendItem[] = [
  { label: msg('Confermato'), color: 'var(--vl-lime)' },
  { label: msg('In attesa'), color: 'var(--vl-amber)' },
  { label: msg('Disdetta'), color: 'var(--vl-danger)' },
  { label: msg('Bloccato'), color: 'var(--vl-line)' },
];

/** The artist's calendar for a day, three days or a month, with suggestions for filling its gaps. */
@Component({
  selector: 'vl-page-artist-calendario',
  imports: [
    BookingSheet,
    Button,
    CalendarGaps,
    CalendarLoadError,
    Callout,
    DayGrid,
    Legend,
    MissingHours,
    MonthGrid,
    MoveSheet,
    NewBooking,
    OptionButton,
    Options,
    SlotSheet,
    OfferSheet,
    Tr,
    UndoBar,
    WeekStrip,
  ],
  templateUrl: './calendar.html',
  styleUrl: './calendar.css',
  host: { class: 'vl-page', '[attr.data-view]': 'selection.view()' },
  providers: [
    CalendarData,
    CalendarItems,
    CalendarSelection,
    CalendarTime,
    GapOffers,
    Moves,
    OpenSheet,
    SentOffers,
  ],
})
export class ArtistCalendarPage {
  /** Query parameters. `giorno` and `vista` select the day and the view, `slot` and `appuntamento` open a sheet. */
  readonly giorno = input<string>();
  readonly vista = input<string>();
  readonly slot = input<string>();
  /** Id of the appointment, or of the request that it came from. */
  readonly appuntamento = input<string>();

  private readonly api = inject(ArtistApi);
  private readonly storage = inject(StorageService);
  private readonly time = inject(CalendarTime);
  private readonly items = inject(CalendarItems);
  protected readonly data = inject(CalendarData);
  protected readonly selection = inject(CalendarSelection);
  protected readonly moves = inject(Moves);
  protected readonly offers = inject(GapOffers);
  protected readonly sheets = inject(OpenSheet);
  private readonly title = viewChild.required<ElementRef<HTMLElement>>('title');

  protected readonly views = CALENDAR_VIEWS;
  protected readonly keysHint = msg(
    "Frecce per spostarlo, Maiusc e frecce per la durata, Invio per confermare, Esc per lasciarlo dov'era.",
  );
  protected readonly isMonth = computed(() => this.selection.view() === 'mese');
  protected readonly hoursText = computed(() =>
    this.data.knowsHours() ? hoursLine(this.selection.selected(), this.data.hoursSrc()) : '',
  );
  protected readonly strip = computed(() =>
    weekOf(this.selection.selected()).map((key): StripDay => ({
      key,
      dow: weekdayLabel(weekdayOfKey(key)),
      n: parseDateKey(key).day,
      selected: key === this.selection.selected(),
      inWindow: this.selection.shown().includes(key),
      today: key === this.time.today(),
      mark: this.items.byDay().has(key) ? 'busy' : null,
      aria: dayAriaLabel(key),
    })),
  );
  protected readonly heads = computed(() =>
    this.selection.shown().map((key) => ({ key, label: columnDayLabel(key) })),
  );
  protected readonly legend = CALENDAR_LEGEND;
  protected readonly undoWraps = computed(() => !isItalianLocale());

  /** The artist's usual appointment length in minutes. Null until the settings have loaded. */
  protected readonly usualDuration = toSignal(
    this.api.settings().pipe(
      map(({ booking }) => booking.defaultBookingMin),
      catchError(() => of(null)),
    ),
    { initialValue: null },
  );

  private readonly tipSeen = signal(this.storage.get(TIP_KEY) === '1');
  protected readonly showTip = computed(() => !this.tipSeen() && !this.moves.moveMode() && !this.isMonth());

  constructor() {
    const { moves } = this;
    const isMoving = computed(() => moves.moveMode() !== null);
    new InPageHistory({ mode: { isOn: isMoving, end: () => moves.cancelMoveMode() } });
    pollWhileVisible(() => this.data.reload());
    effect(() => this.selection.follow({ giorno: this.giorno(), vista: this.vista() }));
    const asked = linkedSignal(() => this.appuntamento());
    effect(() => {
      const [id, day] = [asked(), this.selection.selected()];
      const item = id
        ? this.items
            .byDay()
            .get(day)
            ?.find((item) => [item.id, item.submissionId].includes(id))
        : undefined;
      if (item?.source !== 'appointment') return;
      asked.set(undefined);
      untracked(() => void this.turnTo(item, 'prenotazione'));
    });
    const zoneKnown = toObservable(this.time.tzReady);
    toObservable(this.slot)
      .pipe(
        switchMap((id) => (id ? this.api.openSlot(id).pipe(catchError(() => EMPTY)) : EMPTY)),
        switchMap((slot) =>
          zoneKnown.pipe(
            first(Boolean),
            map(() => slot),
          ),
        ),
        takeUntilDestroyed(),
      )
      .subscribe((slot) => {
        const item = openSlotItem(slot, untracked(this.time.tz));
        void this.turnTo(item, slot.status === 'OPEN' ? 'posto' : null);
      });
  }

  /**
   * Shows the item's day, and then opens its sheet. The order matters: an open sheet has its own history entry,
   * which a change of the URL would replace.
   */
  private async turnTo(item: CalendarItem, sheet: 'posto' | 'prenotazione' | null): Promise<void> {
    await this.selection.pick(item.day);
    if (sheet) this.sheets.show({ name: sheet, item });
  }

  protected dismissTip(): void {
    this.tipSeen.set(true);
    this.storage.set(TIP_KEY, '1');
    // The button disappears with the tip, so move the focus to the calendar's heading.
    this.title().nativeElement.focus({ preventScroll: true });
  }
}
