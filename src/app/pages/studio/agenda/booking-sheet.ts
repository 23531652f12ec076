import {
  Component,
  type ElementRef,
  Injector,
  afterNextRender,
  afterRenderEffect,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { type Subscription, catchError, of, switchMap, timer } from 'rxjs';
import { MAX_NAME_LENGTH } from '../../../../../contract/limits.ts';
import type { BookingConflict, HoursRule } from '../../../../../contract/shared.ts';
import type { AgendaEntry } from '../../../../../contract/studio-agenda.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { studioConflictsError } from '../../../core/http/http.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { type CalendarSlot, isPastSlot, slotInstant } from '../../../domain/dates/calendar-slots.ts';
import { type DateKey, minutesOfDay } from '../../../domain/dates/day-keys.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { ChipChoice } from '../../../ui/chip-choice.ts';
import { formState } from '../../../ui/form-state.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { StickyBar } from '../../../ui/sticky-bar.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import { conflictCards, isHardConflict } from './clashes.ts';
import { isAgendaDay } from './days.ts';
import { initialSlot, slotChoices, slotDayLabel, slotText } from './slots.ts';

const CHECK_AFTER_MS = 250;
/** How long old conflicts stay visible while a new check is running. This avoids flicker. */
const CHECK_IS_SLOW_MS = 700;
const SHORTEST_NAME = 2;

/** Sheet for booking a client with a member of the studio. Shows conflicts before the booking is sent. */
@Component({
  selector: 'vl-studio-booking-sheet',
  imports: [Button, Callout, ChipChoice, SectionTitle, Sheet, SheetTitle, StickyBar, TextInput, Tr],
  templateUrl: './booking-sheet.html',
  styleUrl: './booking-sheet.css',
})
export class StudioBookingSheet {
  readonly studioId = input.required<string>();
  /** The day shown in the agenda. */
  readonly day = input.required<DateKey>();
  readonly today = input.required<DateKey>();
  readonly tz = input.required<string>();
  readonly members = input.required<readonly { readonly memberId: string; readonly name: string }[]>();
  readonly stations = input.required<readonly { readonly id: string; readonly name: string }[]>();
  readonly rules = input.required<readonly HoursRule[] | null>();
  /** Whether a conflict prevents the booking. */
  readonly preventConflicts = input.required<boolean>();
  readonly preferMember = input.required<string | null>();
  readonly preferStation = input.required<string | null>();
  /** Called even if the sheet was closed before the response arrived. */
  readonly stored = input.required<(entry: AgendaEntry) => void>();
  readonly booked = output<AgendaEntry>();
  readonly closed = output();

  private readonly api = inject(StudiosApi);
  private readonly injector = inject(Injector);
  private readonly slotField = viewChild<ElementRef<HTMLElement>>('slotField');
  private readonly clashes = viewChild<ElementRef<HTMLElement>>('clashes');

  protected readonly longestName = MAX_NAME_LENGTH;
  protected readonly pickerId = uniqueId('bk-picker');
  protected readonly name = signal('');
  protected readonly memberId = formState(() => {
    const preferred = this.members().find(({ memberId }) => memberId === this.preferMember());
    return (preferred ?? this.members().at(0))?.memberId ?? null;
  });
  protected readonly stationId = formState(() => {
    const preferred = this.stations().find(({ id }) => id === this.preferStation());
    return (preferred ?? this.stations().at(0))?.id ?? null;
  });
  protected readonly slot = formState(() => initialSlot(this.day(), this.now(), this.rules()));
  /** Text of the date field. `slot` keeps the last valid day. */
  protected readonly dayText = formState(() => this.slot().day);
  protected readonly pickerOpen = signal(false);
  private readonly conflicts = signal<readonly BookingConflict[]>([]);
  private check?: Subscription;
  /** Whether the conflicts were already scrolled into view. Reset once a check finds none. */
  private hasSeenClash = false;
  protected readonly saving = new Mutation();

  /** The time at which the sheet was opened. It changes only when a new day begins. */
  private readonly now = computed(() => ({
    today: this.today(),
    nowMin: minutesOfDay(this.tz(), Date.now()),
  }));
  protected readonly choices = computed(() => slotChoices(this.slot(), this.now(), this.rules()));
  protected readonly memberChoices = computed(() =>
    this.members().map(({ memberId: value, name: label }) => ({ value, label })),
  );
  protected readonly stationChoices = computed(() =>
    this.stations().map(({ id: value, name: label }) => ({ value, label })),
  );
  protected readonly dayInvalid = computed(() => !this.isBookable(this.dayText()));
  protected readonly past = computed(() => isPastSlot(this.slot(), this.today(), this.now().nowMin));
  private readonly artistName = computed(
    () => this.members().find(({ memberId }) => memberId === this.memberId())?.name ?? '',
  );
  protected readonly slotLabel = computed(() => {
    const slot = this.slot();
    const station = this.stations().find(({ id }) => id === this.stationId());
    return slotText(station?.name ?? null, slot, slotDayLabel(slot.day, this.today()));
  });
  protected readonly cards = computed(() =>
    conflictCards(this.conflicts(), this.artistName(), this.slot().day, this.tz()),
  );
  private readonly isClashing = computed(() => this.conflicts().length > 0);
  protected readonly slotInvalid = computed(() => this.past() || this.conflicts().some(isHardConflict));
  protected readonly canBook = computed(
    () =>
      !this.saving.busy() &&
      this.memberId() !== null &&
      this.name().trim().length >= SHORTEST_NAME &&
      !this.dayInvalid() &&
      !this.past() &&
      (!this.isClashing() || !this.preventConflicts()),
  );

  /** The appointment to check for conflicts. Null if it is incomplete or in the past. */
  private readonly planned = computed(() => {
    const [memberId, stationId, slot] = [this.memberId(), this.stationId(), this.slot()];
    if (!memberId || this.past()) return null;
    const time = { startsAt: slotInstant(slot, this.tz()), durationMin: slot.durationMin };
    return { memberId, ...time, ...(stationId && { stationId }) };
  });

  constructor() {
    effect((onCleanup) => {
      const planned = this.planned();
      if (!planned) {
        this.conflicts.set([]);
        return;
      }
      // Ignore a failed check: the server checks again when the booking is sent.
      this.check = timer(CHECK_AFTER_MS)
        .pipe(
          switchMap(() => this.api.checkBooking(untracked(this.studioId), planned)),
          catchError(() => of({ conflicts: [] })),
        )
        .subscribe(({ conflicts }) => {
          this.hasSeenClash &&= conflicts.length > 0;
          this.conflicts.set(conflicts);
        });
      // These conflicts belong to the previous choice.
      const outdated = setTimeout(() => this.conflicts.set([]), CHECK_IS_SLOW_MS);
      this.check.add(() => clearTimeout(outdated));
      onCleanup(() => this.check?.unsubscribe());
    });
    // Scroll to the conflicts, which the button may cover. Don't scroll again while the user tries other times
    // that have conflicts too.
    afterRenderEffect(() => {
      if (!this.isClashing()) return;
      if (!this.hasSeenClash) this.clashes()?.nativeElement.scrollIntoView({ block: 'nearest' });
      this.hasSeenClash = true;
    });
  }

  private isBookable(day: string): boolean {
    return isAgendaDay(day) && day >= this.today();
  }

  protected onDay(text: string): void {
    this.dayText.set(text);
    if (this.isBookable(text)) this.pick({ day: text });
  }

  protected pick(change: Partial<CalendarSlot>): void {
    this.slot.update((slot) => ({ ...slot, ...change }));
  }

  protected otherSlot(): void {
    this.pickerOpen.set(true);
    afterNextRender(() => this.slotField()?.nativeElement.focus(), { injector: this.injector });
  }

  protected book(): void {
    const memberId = this.memberId();
    if (!this.canBook() || !memberId) return;
    const slot = this.slot();
    const body = {
      memberId,
      clientName: this.name().trim(),
      startsAt: slotInstant(slot, this.tz()),
      durationMin: slot.durationMin,
      stationId: this.stationId(),
      status: 'CONFIRMED' as const,
    };
    this.saving.send(this.api.createBooking(this.studioId(), body), {
      task: msg('prenotare l’appuntamento di {name}'),
      values: { name: body.clientName },
      fallback: msg('Controlla la connessione e riprova: quello che hai scritto resta qui.'),
      stored: (entry) => this.stored()(entry),
      done: (entry) => this.booked.emit(entry),
      failed: (error) => {
        const refused = studioConflictsError(error);
        if (!refused) return;
        // Cancel a check in flight, because it may have started before the time was taken.
        this.check?.unsubscribe();
        this.hasSeenClash &&= this.isClashing();
        this.conflicts.set(refused.conflicts);
        this.saving.clearError();
      },
    });
  }
}
