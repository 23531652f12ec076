import { Component, computed, input, model, output, signal } from '@angular/core';
import type { Reply } from '../../../../../contract/projects.ts';
import { formatDateTimeLong } from '../../../domain/dates/date-texts.ts';
import { formatMoney } from '../../../domain/money.ts';
import { placeLine } from '../../../domain/place-line.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { DateOption } from '../../../ui/date-option.ts';
import { KeyValue } from '../../../ui/key-values.ts';
import { OptionList } from '../../../ui/option-list.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { Well } from '../../../ui/well.ts';
import {
  alreadyPaidText,
  cancellationText,
  confirmLabel,
  depositHowTo,
  freeCancellationEnd,
  hasDeposit,
  offeredSlots,
  slotOption,
} from '../../../domain/requests/proposal-texts.ts';

export type ProposalStep = 'date' | 'confirm';

/** Lets the client accept a proposal. They choose a date first, and then check price, deposit and terms. */
@Component({
  selector: 'vl-proposta-sheet',
  imports: [Button, Callout, DateOption, KeyValue, OptionList, Sheet, SheetTitle, Tr, Well],
  templateUrl: './proposta-sheet.html',
  styleUrl: './proposta-sheet.css',
})
export class PropostaSheet {
  readonly reply = input.required<Reply>();
  /** All replies to the project. */
  readonly replies = input.required<readonly Reply[]>();
  readonly step = model.required<ProposalStep>();
  /** The id of the chosen date. */
  readonly choice = model.required<string | null>();
  readonly busy = input.required<'accept' | 'change' | true | null>();
  readonly error = input.required<string | null>();

  readonly closed = output();
  /** The id of the date to confirm. */
  readonly confirm = output<string>();
  readonly change = output();
  readonly withdraw = output();
  /** Opens the conversation, to ask the artist about a deposit that may have arrived. */
  readonly write = output();

  private readonly proposal = computed(() => this.reply().proposal);
  private readonly terms = computed(() => this.proposal()?.deposit ?? null);

  /**
   * Whether the client has asked for a change. If no dates are left, only errors about that request are
   * shown.
   */
  protected readonly hasAsked = signal(false);

  protected readonly isSeries = computed(() => (this.proposal()?.sessions ?? 1) > 1);
  protected readonly slots = computed(() =>
    offeredSlots(this.proposal()?.slots).map((slot) => ({ ...slot, ...slotOption(slot) })),
  );
  protected readonly chosen = computed(() => this.slots().find(({ id }) => id === this.choice()));
  protected readonly chosenDate = computed(() => {
    const slot = this.chosen();
    return slot ? formatDateTimeLong(slot.startsAt) : '';
  });
  /** Id of the only date in the tab order. */
  protected readonly tabStop = computed(() => (this.chosen() ?? this.slots().at(0))?.id);

  /** "Anna Neri · Ago Nero · Via Torino 5, Milano" */
  protected readonly who = computed(() =>
    joinParts(this.reply().artist.displayName, placeLine(this.chosen()?.place ?? null)),
  );
  /**
   * Warnings about upcoming appointments for the same project. Some clients want several artists, so they may
   * go on.
   */
  protected readonly alreadyBooked = computed(() =>
    this.replies().flatMap(({ artist, appointment }) =>
      appointment && Date.parse(appointment.startsAt) > Date.now()
        ? translate(
            'Per questo progetto hai già un appuntamento con {artist}: {when}. Resta valido anche se confermi questa data.',
            { artist: artist.displayName, when: formatDateTimeLong(appointment.startsAt) },
          )
        : [],
    ),
  );
  protected readonly quote = computed(() => {
    const cents = this.proposal()?.quoteCents ?? null;
    return cents === null ? translate('da concordare') : formatMoney(cents);
  });
  protected readonly deposit = computed(() => {
    const terms = this.terms();
    return hasDeposit(terms) ? formatMoney(terms.amountCents) : '';
  });
  protected readonly paid = computed(() => {
    const { held } = this.reply();
    return held?.isPaid ? formatMoney(held.amountCents) : '';
  });
  protected readonly payOnce = computed(() => {
    const { held, artist } = this.reply();
    return held && !held.isPaid && this.deposit() ? alreadyPaidText(artist.displayName) : '';
  });
  /** Empty if the chosen date is so soon that it can't be cancelled for free any more. */
  protected readonly cancel = computed(() => {
    const hours = this.proposal()?.cancellationHours ?? null;
    const slot = this.chosen();
    return slot && freeCancellationEnd(slot.startsAt, hours) ? cancellationText(hours) : '';
  });
  protected readonly cta = computed(() => confirmLabel(this.terms()));
  protected readonly howTo = computed(() => depositHowTo(this.terms()));

  protected goOn(): void {
    if (this.chosen()) this.step.set('confirm');
  }

  protected confirmDate(): void {
    const slot = this.chosen();
    if (slot && !this.busy()) this.confirm.emit(slot.id);
  }

  protected askForChange(): void {
    if (this.busy()) return;
    this.hasAsked.set(true);
    this.change.emit();
  }

  protected giveUp(): void {
    if (!this.busy()) this.withdraw.emit();
  }
}
