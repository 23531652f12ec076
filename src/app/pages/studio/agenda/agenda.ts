import {
  Component,
  ElementRef,
  afterRenderEffect,
  computed,
  inject,
  input,
  linkedSignal,
  signal,
} from '@angular/core';
import { type Params, Router } from '@angular/router';
import type { AgendaEntry, StudioCalendar } from '../../../../../contract/studio-agenda.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { pollWhileVisible } from '../../../core/server-state/polling.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { weekOf } from '../../../domain/dates/calendar-days.ts';
import { type DateKey, addDaysToKey, toDateKey, weekdayOfKey } from '../../../domain/dates/day-keys.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { dateKeyUpperLabel } from '../../../domain/studios/studio-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Chip } from '../../../ui/chip.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { Glyph } from '../../../ui/glyph.ts';
import { Legend, type LegendItem } from '../../../ui/legend.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { OptionButton, Options } from '../../../ui/option-buttons.ts';
import { Tr } from '../../../ui/tr.ts';
import { WeekStrip } from '../../../ui/week-strip.ts';
import { bookedNote } from '../booked-note.ts';
import { StudioLoadError } from '../load-error.ts';
import { studioPageContext } from '../page-context.ts';
import { StudioBookingSheet } from './booking-sheet.ts';
import { AgendaDaySheet } from './day-sheet.ts';
import {
  type AgendaView,
  agendaDay,
  dayQueryValue,
  isClosedOn,
  isOnToday,
  mondayOf,
  viewStep,
  weekRangeLabel,
} from './days.ts';
import {
  agendaArtists,
  agendaFilters,
  agendaPeople,
  bookableStations,
  filterLabel,
  isFiltered,
  stationOptions,
} from './filters.ts';
import { agendaColumns, agendaGrid, unplacedTexts } from './grid.ts';
import { agendaBookings, agendaDayMarks, agendaStrip, agendaWeekList } from './week.ts';

const AGENDA_LEGEND: readonly LegendItem[] = [
  { label: msg('Prenotato'), color: 'var(--vl-lime)' },
  { label: msg('Occupato'), color: 'var(--vl-dim)' },
  { label: msg('Libero'), color: 'var(--vl-lime-edge)' },
  { label: msg('Conflitto'), color: 'var(--vl-danger-edge)' },
];

/** The studio's shared calendar: one day as a table, or a week as a list. */
@Component({
  selector: 'vl-page-studio-agenda',
  imports: [
    AgendaDaySheet,
    BadgeLabel,
    Button,
    Callout,
    Chip,
    ChipStrip,
    EmptyState,
    Glyph,
    Legend,
    ListGroup,
    ListRow,
    LoadingRow,
    OptionButton,
    Options,
    StudioBookingSheet,
    StudioLoadError,
    Tr,
    WeekStrip,
  ],
  templateUrl: './agenda.html',
  styleUrl: './agenda.css',
  host: { class: 'vl-page' },
})
export class StudioAgendaPage {
  readonly id = input.required<string>();
  readonly giorno = input<string>();
  readonly vista = input<string>();
  readonly artista = input<string>();
  readonly postazione = input<string>();

  private readonly api = inject(StudiosApi);
  private readonly router = inject(Router);
  private readonly context = studioPageContext(this.id);
  protected readonly tz = this.context.tz;
  protected readonly today = this.context.today;

  protected readonly day = computed(() => agendaDay(this.giorno(), this.today()));
  protected readonly view = computed<AgendaView>(() =>
    this.vista() === 'settimana' ? 'settimana' : 'giorno',
  );
  private readonly monday = computed(() => mondayOf(this.day()));
  private readonly week = computed(() => weekOf(this.monday()));

  private readonly agenda = new ServerResource(() =>
    this.api.agenda(this.id(), { view: 'week', from: this.monday(), groupBy: 'station' }),
  );
  private readonly hoursList = new ServerResource(() => this.api.openingHours(this.id()));
  protected readonly calendar = this.agenda.value;
  protected readonly failed = computed(() => this.agenda.error() !== null);
  /** The opening hours. Null while they are loading, empty if loading has failed. */
  protected readonly rules = computed(
    () => this.hoursList.value() ?? (this.hoursList.error() === null ? null : []),
  );
  protected readonly closedDay = computed(() => isClosedOn(this.rules(), weekdayOfKey(this.day())));
  protected readonly preventConflicts = computed(
    () => this.context.studio()?.preferences.preventConflicts !== false,
  );

  // Filters
  /** The calendar that was loaded last, so that the filters stay available while another week is loading. */
  protected readonly known = linkedSignal<StudioCalendar | null, StudioCalendar | null>({
    source: this.calendar,
    computation: (calendar, before) => calendar ?? before?.value ?? null,
  });
  protected readonly artists = computed(() => agendaArtists(this.known()));
  protected readonly stationOptions = computed(() => stationOptions(this.known()));
  protected readonly filters = computed(() => agendaFilters(this.known(), this.artista(), this.postazione()));
  protected readonly filtered = computed(() => isFiltered(this.filters()));
  protected readonly filterLabel = computed(() =>
    filterLabel(this.filters(), this.artists(), this.stationOptions()),
  );
  /** The filters, one for each query parameter. Leaves out filters with fewer than two artists or stations. */
  protected readonly filterGroups = computed(() => {
    const [{ memberId, stationId }, artists, stations] = [
      this.filters(),
      this.artists(),
      this.stationOptions(),
    ];
    return [
      {
        key: 'artista',
        label: translate('ARTISTA'),
        chosen: memberId,
        options: [{ id: null, label: translate('Tutti') }, ...artists],
      },
      {
        key: 'postazione',
        label: translate('POSTAZIONE'),
        chosen: stationId,
        options: [{ id: null, label: translate('Tutte') }, ...stations],
      },
    ].filter(({ options }) => options.length > 2);
  });
  protected readonly canFilter = computed(() => this.filterGroups().length > 0);
  protected readonly filtersOpen = signal(false);

  // Content
  private readonly bookings = computed(() => agendaBookings(this.calendar(), this.filters()));
  protected readonly strip = computed(() =>
    agendaStrip(
      this.day(),
      this.view(),
      this.today(),
      agendaDayMarks(this.bookings(), this.week(), this.tz()),
    ),
  );
  protected readonly grid = computed(() => {
    const calendar = this.calendar();
    return (
      calendar && agendaGrid(agendaColumns(calendar, this.filters()), this.day(), this.tz(), this.rules())
    );
  });
  protected readonly emptyText = computed(() =>
    this.calendar()?.stationsEnabled
      ? translate('Nessuna postazione attiva: aggiungile da Studio › Postazioni.')
      : translate('Nel team non c’è ancora nessuno da prenotare: invita un artista da Studio › Team.'),
  );
  protected readonly unplaced = computed(() => {
    const calendar = this.calendar();
    return calendar ? unplacedTexts(calendar, this.filters(), this.day(), this.tz()) : [];
  });
  /**
   * Whether to show only the number of appointments without a station, because there are many. The user can
   * open the list.
   */
  protected readonly countsUnplaced = computed(() => this.unplaced().length > 4);
  protected readonly unplacedOpen = signal(false);
  protected readonly unplacedText = computed(() => joinParts(...this.unplaced()));
  protected readonly weekList = computed(() => {
    const calendar = this.calendar();
    if (!calendar) return null;
    const people = agendaPeople(calendar, this.filters());
    return agendaWeekList(this.bookings(), people, this.week(), this.today(), this.tz(), this.rules());
  });
  protected readonly legend = AGENDA_LEGEND;

  // Toolbar
  protected readonly toolbarLabel = computed(() =>
    this.view() === 'settimana' ? weekRangeLabel(this.monday()) : dateKeyUpperLabel(this.day()),
  );
  protected readonly onToday = computed(() => isOnToday(this.view(), this.day(), this.today()));

  // Sheets
  protected readonly members = computed(() =>
    this.artists().map(({ id: memberId, label: name }) => ({ memberId, name })),
  );
  protected readonly bookableStations = computed(() => bookableStations(this.known()));
  protected readonly sheet = signal<'prenota' | 'giorno' | null>(null);

  /** Confirms a new booking, which may not be visible in the current view. */
  protected readonly booked = bookedNote();

  constructor() {
    new InPageHistory();
    pollWhileVisible(this.refresh);
    const page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // If the URL names a day, scroll to it once. In the week list it may be far down on a phone.
    const arrival = afterRenderEffect(() => {
      if (!this.calendar()) return;
      arrival.destroy();
      if (this.giorno())
        page.querySelector(`[data-day="${this.day()}"]`)?.scrollIntoView({ block: 'center' });
    });
  }

  protected reload(): void {
    this.agenda.load();
  }

  protected readonly refresh = (): void => this.agenda.refresh();

  /** Updates the query parameters. Null removes one. */
  private go(queryParams: Params): void {
    void this.router.navigate(['/studio', this.id(), 'agenda'], {
      queryParams,
      queryParamsHandling: 'merge',
      replaceUrl: true,
    });
  }

  protected goDay(day: DateKey, more: Params = {}): void {
    this.go({ giorno: dayQueryValue(day, this.today()), ...more });
  }

  protected shift(steps: number): void {
    this.goDay(addDaysToKey(this.day(), steps * viewStep(this.view())));
  }

  protected shiftWeek(weeks: number): void {
    this.goDay(addDaysToKey(this.day(), weeks * 7));
  }

  protected goToday(): void {
    this.go({ giorno: null });
  }

  protected setView(view: AgendaView): void {
    this.go({ vista: view === 'settimana' ? view : null });
  }

  protected setFilter(key: string, id: string | null): void {
    this.go({ [key]: id });
  }

  protected openDay(day: DateKey): void {
    this.goDay(day, { vista: null });
  }

  protected onPickDay(day: DateKey): void {
    this.sheet.set(null);
    this.goDay(day);
  }

  /** Reloads the agenda when the user gives up booking: a conflict may have shown that the agenda is outdated. */
  protected giveUpBooking(): void {
    this.sheet.set(null);
    this.refresh();
  }

  protected readonly onStored = ({ clientName, artistName }: AgendaEntry): void => {
    this.booked.show(clientName ?? '', artistName);
    this.refresh();
  };

  /** Shows the new appointment. Changes the day and removes filters if necessary. */
  protected onBooked({ startsAt, artistName, stationId }: AgendaEntry): void {
    this.sheet.set(null);
    const { memberId, stationId: shownStation } = this.filters();
    const artist = this.artists().find(({ id }) => id === memberId);
    const dropped = {
      ...(artist && artist.label !== artistName && { artista: null }),
      ...(shownStation && shownStation !== stationId && { postazione: null }),
    };
    const day = toDateKey(this.tz(), startsAt);
    const isInWeek = mondayOf(day) === this.monday();
    if (this.view() === 'settimana' ? !isInWeek : day !== this.day()) this.goDay(day, dropped);
    else if (Object.keys(dropped).length) this.go(dropped);
  }
}
