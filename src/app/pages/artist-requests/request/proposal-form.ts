import {
  Component,
  DestroyRef,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { type Observable, map } from 'rxjs';
import { PROPOSAL_NOTE_MAX } from '../../../../../contract/limits.ts';
import type { FreeWindow } from '../../../../../contract/calendar.ts';
import type { ArtistRequestDetail, ProposalBody, ProposalSlot } from '../../../../../contract/requests.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import {
  type CalendarConflictError,
  calendarConflictError,
  errorCode,
  errorText,
} from '../../../core/http/http.ts';
import { type DraftKey, DraftStorage, savedDraft } from '../../../core/unsent/draft-storage.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { DEFAULT_TIME_ZONE } from '../../../domain/dates/day-keys.ts';
import { formatMoney } from '../../../domain/money.ts';
import { paidToColleagueText, proposalFigures } from '../../../domain/requests/proposal-texts.ts';
import { formatShortName } from '../../../domain/short-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Seg } from '../../../ui/seg.ts';
import { SendButton } from '../../../ui/send-button.ts';
import { SlotOption } from '../../../ui/slot-option.ts';
import { StickyBar } from '../../../ui/sticky-bar.ts';
import { TextArea, TextInput } from '../../../ui/text-input.ts';
import { Toggle, ToggleRow } from '../../../ui/toggle.ts';
import { Tr } from '../../../ui/tr.ts';
import { formState } from '../../../ui/form-state.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import { MissingHours } from '../../artist-settings/missing-hours.ts';
import { ArtistRequestsStore } from '../artist-requests-store.ts';
import { answerErrorText, requestStatusPanel } from '../request-status.ts';
import { ManualDateForm } from './manual-date-form.ts';
import {
  addManualSlot,
  manualDateProblem,
  manualLengthFromHours,
  manualSlot,
  manualSlotLabel,
  readManualDate,
} from './manual-date.ts';
import {
  type ProposalProblem,
  SESSION_OPTIONS,
  type Sessions,
  clientPreferenceText,
  datesToSendText,
  hoursHint,
  hoursText,
  keepPickedWindows,
  keepValidSelection,
  parseHours,
  parsePriceCents,
  preselectWindows,
  priceText,
  proposalProblem,
  proposalProblemText,
  proposalSlots,
  toggleCapped,
  visibleWindows,
  windowHint,
  windowLabel,
  windowState,
} from './proposal-rules.ts';

const PROPOSAL_WINDOWS_TAKE = 5;
const HOURS_RELOAD_DELAY_MS = 350;

/** Form for a proposal, with price, hours, sessions, up to three dates and a note. */
@Component({
  selector: 'vl-proposal-form',
  imports: [
    Button,
    Callout,
    FieldLabel,
    LoadingRow,
    ManualDateForm,
    MissingHours,
    SectionTitle,
    Seg,
    SendButton,
    SlotOption,
    StickyBar,
    TextArea,
    TextInput,
    Toggle,
    ToggleRow,
    Tr,
  ],
  templateUrl: './proposal-form.html',
  styleUrl: './proposal-form.css',
})
export class ProposalForm {
  readonly request = input.required<ArtistRequestDetail>();
  readonly tz = input(DEFAULT_TIME_ZONE);
  readonly sent = output<ArtistRequestDetail>();

  private readonly api = inject(ArtistApi);
  private readonly store = inject(ArtistRequestsStore);
  private readonly drafts = inject(DraftStorage);
  private readonly injector = inject(Injector);
  private readonly priceField = viewChild.required<ElementRef<HTMLInputElement>>('priceField');
  private readonly manualOpener = viewChild('manualOpener', { read: ElementRef });
  private readonly manualForm = viewChild(ManualDateForm);

  /** Deposits that the client has paid to colleagues who had the request before. */
  protected readonly paid = computed(() =>
    (this.request().leftDeposits ?? []).filter(({ isPaid }) => isPaid),
  );

  /**
   * Sending time of the last proposal that the artist has seen. The server refuses to replace a newer one.
   * Undefined after such a refusal, so that the next attempt succeeds.
   */
  private readonly from = formState<string | null | undefined>(() => this.request().proposal?.sentAt ?? null);
  /**
   * Storage key of the draft. It changes with each proposal sent, so that an older draft doesn't hide the
   * values of a newer proposal.
   */
  private readonly draftKey = formState<DraftKey>(() => `proposal/${this.request().id}/${this.from() ?? ''}`);
  /** The price of the flash design, which the client has already seen. */
  private readonly designPrice = computed(() => {
    const { source } = this.request();
    return source?.kind === 'FLASH' ? source.priceCents : null;
  });
  protected readonly price = savedDraft(
    () => `${this.draftKey()}/price`,
    () => priceText(this.request().proposal?.priceCents ?? this.designPrice()),
  );
  protected readonly hoursText = savedDraft(
    () => `${this.draftKey()}/hours`,
    () => hoursText(this.request().proposal?.estimatedHours),
  );
  protected readonly hours = computed(() => parseHours(this.hoursText()));
  protected readonly sessions = savedDraft<Sessions>(
    () => `${this.draftKey()}/sessions`,
    () => this.request().proposal?.sessions || 2,
  );
  /** The hours of all sessions, as the client will read them. */
  protected readonly figures = computed(() =>
    proposalFigures({ quoteCents: null, estimatedHours: this.hours(), sessions: this.sessions() }),
  );
  protected readonly note = savedDraft(
    () => `${this.draftKey()}/note`,
    () => this.request().proposal?.note ?? this.paid().map(paidToColleagueText).join(' '),
  );
  /** Whether the note is that of the last proposal, although the price isn't. It may name the old price. */
  protected readonly hasOldNote = computed(() => {
    const { note, priceCents } = this.request().proposal ?? {};
    return Boolean(note) && this.note() === note && parsePriceCents(this.price()) !== priceCents;
  });
  /** Whether to ask for no deposit, because the client has already paid one to a colleague. */
  protected readonly withoutDeposit = savedDraft(
    () => `${this.draftKey()}/without-deposit`,
    () => false,
  );

  protected readonly windows = new ServerResource(() => untracked(() => this.readWindows()));
  /** Loaded only if there is no free time at all, to find out whether working hours are missing. */
  private readonly settings = new ServerResource(() =>
    this.windows.value()?.length === 0 ? this.api.settings() : null,
  );
  protected readonly keepsNoHours = computed(() => this.settings.value()?.availability.rules.length === 0);
  private readonly visible = computed(() => visibleWindows(this.windows.value() ?? [], this.hours()));
  private readonly manual = signal<readonly ProposalSlot[]>([]);
  /** Start times of the selected dates, in the order of selection. */
  private readonly selected = signal<readonly string[]>([]);
  /** The selected dates that are still long enough for the estimated hours. */
  private readonly offered = computed(() =>
    keepValidSelection(this.selected(), [...this.visible(), ...this.manual()]),
  );

  protected readonly manualOpen = signal(false);
  protected readonly manualFocused = signal(false);
  protected readonly mDay = signal('');
  protected readonly mTime = signal('10:00');
  /** Length chosen for the typed date. Null while it follows the estimated hours. */
  private readonly chosenLength = signal<number | null>(null);
  protected readonly mLength = computed(() => this.chosenLength() ?? manualLengthFromHours(this.hours()));
  protected readonly takenStarts = computed(() =>
    [...this.visible(), ...this.manual()].map(({ startsAt }) => startsAt),
  );

  /** The dates to send, including one that is typed but not added yet. */
  private readonly leaving = computed(() => {
    const date = readManualDate(this.mDay(), this.mTime(), this.mLength());
    const isReady = this.manualOpen() && !manualDateProblem(date, this.takenStarts(), Date.now(), this.tz());
    const slot = isReady ? manualSlot(date, this.tz()) : null;
    const { manual, selected } = slot
      ? addManualSlot(this.manual(), this.offered(), slot)
      : { manual: this.manual(), selected: this.offered() };
    return { manual, starts: selected.toSorted(), hasTyped: slot !== null };
  });
  protected readonly leavingText = computed(() =>
    datesToSendText(this.leaving().starts, this.visible(), this.tz()),
  );

  protected readonly problem = signal<ProposalProblem | null>(null);
  protected readonly sending = new Mutation();
  protected readonly error = computed(() => answerErrorText(this.request(), this.sending.error()));
  readonly busy = this.sending.busy;

  protected readonly sessionOptions = computed(() =>
    SESSION_OPTIONS.map(({ value, label }) => ({ value, label: translate(label) })),
  );
  protected readonly hint = computed(() => hoursHint(this.hours()));
  protected readonly preference = computed(() => {
    const preference = this.request().clientPreference;
    return preference ? clientPreferenceText(preference.days, preference.time) : '';
  });
  protected readonly windowOptions = computed(() =>
    this.visible().map((window) => ({
      start: window.startsAt,
      label: windowLabel(window, this.tz()),
      hint: windowHint(window),
      state: windowState(window.startsAt, this.selected(), window.preferred),
    })),
  );
  protected readonly manualOptions = computed(() =>
    this.manual().map((slot) => ({
      start: slot.startsAt,
      label: manualSlotLabel(slot, this.tz()),
      state: windowState(slot.startsAt, this.selected(), false),
    })),
  );

  protected readonly datesId = uniqueId('proposal-dates');
  protected readonly noteId = uniqueId('proposal-note');
  protected readonly maxNote = PROPOSAL_NOTE_MAX;

  /** True once the artist has changed the dates or the server has refused one. After that, none are preselected. */
  private touchedSlots = false;
  /** The hours for which free windows were last requested. */
  private loadedFor = 0;
  private reload?: ReturnType<typeof setTimeout>;

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.reload));
    effect(() => {
      if (this.windows.value()) untracked(() => this.suggestDates());
    });
  }

  // Price and hours

  protected typePrice(text: string): void {
    this.price.set(text);
    this.forget('PRICE');
  }

  protected typeHours(text: string): void {
    this.hoursText.set(text);
    if (this.hours() === this.loadedFor) return;
    clearTimeout(this.reload);
    this.reload = setTimeout(() => this.windows.load(), HOURS_RELOAD_DELAY_MS);
  }

  protected tidyHours(): void {
    this.hoursText.set(String(this.hours()));
  }

  // Dates

  private readWindows(): Observable<FreeWindow[]> {
    const hours = this.hours();
    this.loadedFor = hours;
    return this.api
      .proposalWindows({
        durationMin: hours * 60,
        take: PROPOSAL_WINDOWS_TAKE,
        submissionId: this.request().id,
      })
      .pipe(map((found) => keepPickedWindows(found, this.pickedWindows(), hours)));
  }

  private pickedWindows(): FreeWindow[] {
    const windows = (this.touchedSlots && this.windows.value()) || [];
    return windows.filter(({ startsAt }) => this.selected().includes(startsAt));
  }

  private suggestDates(): void {
    this.selected.set(
      this.touchedSlots ? this.offered() : preselectWindows(this.visible(), Date.now(), this.tz()),
    );
    if (this.selected().length) this.forget('SLOTS');
    // Don't take the focus: the artist may still be typing the hours.
    if (!this.visible().length) this.openManual(false);
  }

  protected pick(start: string): void {
    this.touchedSlots = true;
    this.selected.update((starts) => toggleCapped(starts, start));
    this.forget('SLOTS');
  }

  protected openManual(focused = true): void {
    this.manualFocused.set(focused);
    this.manualOpen.set(true);
  }

  protected closeManual(): void {
    this.manualOpen.set(false);
    afterNextRender(() => this.manualOpener()?.nativeElement.focus({ preventScroll: true }), {
      injector: this.injector,
    });
  }

  protected chooseLength(minutes: number): void {
    this.chosenLength.set(minutes);
  }

  protected addManual(slot: ProposalSlot): void {
    this.touchedSlots = true;
    const { manual, selected } = addManualSlot(this.manual(), this.selected(), slot);
    this.manual.set(manual);
    this.selected.set(selected);
    this.closeManual();
    this.mDay.set('');
    this.forget('SLOTS');
  }

  private forget(problem: ProposalProblem): void {
    if (this.problem() !== problem) return;
    this.problem.set(null);
    this.sending.clearError();
  }

  // Sending

  protected send(): void {
    const priceCents = parsePriceCents(this.price());
    const { manual, starts, hasTyped } = this.leaving();
    const form = this.manualForm();
    // The typed date is invalid. Show why, instead of sending the proposal without it.
    if (priceCents !== null && !hasTyped && form?.isBegun()) {
      this.problem.set(null);
      this.sending.clearError();
      form.refuse();
      return;
    }
    const problem = proposalProblem(priceCents, starts);
    this.problem.set(problem);
    if (problem) this.sending.setError(...proposalProblemText(problem, this.price()));
    if (problem === 'PRICE') this.priceField().nativeElement.focus();
    if (problem || priceCents === null) return;

    const note = this.note().trim();
    const body: ProposalBody = {
      from: this.from(),
      priceCents,
      estimatedHours: this.hours(),
      sessions: this.sessions(),
      slots: proposalSlots(starts, this.hours(), manual),
      ...(note && { note }),
      ...(this.paid().length && this.withoutDeposit() && { withoutDeposit: true }),
    };
    this.sending.send(this.api.sendProposal(this.request().id, body), {
      task: msg('mandare la proposta a {name}'),
      values: { name: formatShortName(this.request().client) },
      fallback: msg('Non siamo riusciti a mandarla. Controlla la connessione e riprova.'),
      stored: () => {
        this.drafts.forget(this.draftKey());
        this.store.invalidate();
      },
      done: (detail) => this.sent.emit(detail),
      failed: (error) => {
        const clash = calendarConflictError(error);
        if (clash) return this.takeClash(clash, body.slots);
        if (errorCode(error) !== 'STATE_CHANGED') return;
        this.from.set(undefined);
        return () => this.arrivedText(body.from) ?? errorText(error);
      },
    });
  }

  /**
   * Explains that another proposal has already reached the client. It was sent from another device, or its
   * response got lost.
   */
  private arrivedText(known: ProposalBody['from']): string | null {
    const request = this.request();
    // The client has accepted that proposal, so a new one can't replace it.
    if (request.state === 'ACCEPTED') return requestStatusPanel(request, Date.now(), this.tz())?.text ?? null;
    const { priceCents, sentAt } = request.proposal ?? {};
    if (!priceCents || !sentAt || sentAt === known) return null;
    return translate('Una tua proposta di {price} è già arrivata al cliente.', {
      price: formatMoney(priceCents),
    });
  }

  /** Handles a date that isn't free any more: deselects it and reloads the free windows. */
  private takeClash({ slotIndex }: CalendarConflictError, sent: readonly ProposalSlot[]): () => string {
    const slot = sent.at(slotIndex ?? sent.length);
    const window = this.windows.value()?.find(({ startsAt }) => startsAt === slot?.startsAt);
    if (window) this.selected.update((starts) => starts.filter((start) => start !== window.startsAt));
    this.touchedSlots = true;
    this.windows.load();
    return () => this.clashText(window, slot);
  }

  private clashText(window: FreeWindow | undefined, slot: ProposalSlot | undefined): string {
    if (window) {
      return translate('{when} non è più libero: scegli un’altra data.', {
        when: windowLabel(window, this.tz()),
      });
    }
    if (!slot) return translate('Una delle date non è più libera: scegline un’altra.');
    return translate('{when} si sovrappone a un impegno del tuo calendario: scegli un’altra ora.', {
      when: manualSlotLabel(slot, this.tz()),
    });
  }
}
