import { Injectable, computed, effect, inject, linkedSignal, signal, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import type { CalendarGap } from '../../../../../contract/calendar.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { UndoBarState } from '../../../ui/undo-bar-state.ts';
import { CalendarData } from '../calendar-data.ts';
import { CalendarSelection } from '../calendar-selection.ts';
import { CalendarTime } from '../calendar-time.ts';
import { Moves } from '../moving/moves.ts';
import { buildGapCards } from './gap-cards.ts';

interface UndoNotice {
  readonly label: string;
  readonly actionLabel: string;
  readonly submissionId: string;
  /** Id of the offered date. */
  readonly slotId: string;
  readonly who: string;
}

export const GAP_OFFER_ERROR = msg('Non siamo riusciti a mandarla. Controlla la connessione e riprova.');

/** Loads the gaps in the visible days, and remembers which requests they were offered to. */
@Injectable()
export class GapOffers {
  private readonly api = inject(ArtistApi);
  private readonly time = inject(CalendarTime);
  private readonly shownDays = inject(CalendarSelection).shown;

  readonly resource = new ServerResource(() => {
    const days = this.shownDays();
    return this.api.gaps({ from: days[0], days: days.length === 1 ? 1 : 3 });
  });
  /** The gaps that were loaded last. They stay visible until the next ones have loaded. */
  private readonly gaps = linkedSignal<{ gaps: CalendarGap[] } | null, CalendarGap[]>({
    source: this.resource.value,
    computation: (answer, previous) => answer?.gaps ?? previous?.value ?? [],
  });
  private readonly used = signal<ReadonlySet<string>>(new Set());
  readonly cards = computed(() => buildGapCards(this.gaps(), this.time.tz(), this.used()));

  private readonly withdrawing = new Mutation();
  readonly undo = new UndoBarState<UndoNotice>();

  constructor() {
    inject(CalendarData)
      .reloads.pipe(takeUntilDestroyed())
      .subscribe(() => this.resource.refresh());
    const { drag } = inject(Moves);
    // Hide the undo bar once the artist starts moving an appointment.
    effect(() => {
      if (drag()) untracked(() => this.undo.take());
    });
  }

  /** Records an offer that was sent, and shows the undo bar for a while. */
  note(offer: Pick<UndoNotice, 'who' | 'submissionId' | 'slotId'>): void {
    this.used.update((used) => new Set(used).add(offer.submissionId));
    const label = translate('Slot proposto a {who}', { who: offer.who });
    this.undo.show({ ...offer, label, actionLabel: translate('Annulla') });
    this.resource.load();
  }

  onUndo(): void {
    const offer = this.undo.current();
    if (!offer || this.withdrawing.busy()) return;
    this.undo.hold();
    const { submissionId, slotId, who } = offer;
    this.withdrawing.send(this.api.withdrawGapOffer(submissionId, slotId), {
      task: msg('ritirare la proposta a {who}'),
      values: { who },
      fallback: GAP_OFFER_ERROR,
      done: () => {
        this.used.update((used) => new Set([...used].filter((id) => id !== submissionId)));
        if (this.undo.current() === offer) this.undo.take();
        this.resource.load();
      },
      failed: () => {
        const label = translate('Proposta a {who} non ritirata', { who });
        this.undo.show({ ...offer, label, actionLabel: translate('Riprova') });
      },
    });
  }
}
