import { Component, computed, inject, input } from '@angular/core';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { httpStatus, isNoResponseError } from '../../../core/http/http.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { smartFillSummary } from '../../../domain/bookings/smart-fill.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { SmartfillSheet } from '../../../ui/smartfill-sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { CalendarTime } from '../calendar-time.ts';
import { OpenSheet } from '../open-sheet.ts';
import type { GapCandidateView, GapCard } from './gap-cards.ts';
import { GAP_OFFER_ERROR, GapOffers } from './gap-offers.ts';

/** Offers a gap to a client who is waiting for a date. */
@Component({
  selector: 'vl-cal-offer-sheet',
  imports: [SmartfillSheet, Tr],
  template: `
    <vl-smartfill-sheet
      [vm]="summary()"
      [sending]="sending.busy()"
      [error]="sending.error()"
      [errorTitle]="sending.heading('Proposta non inviata' | tr)"
      (send)="offer()"
      (closed)="sheets.close()"
    />
  `,
})
export class OfferSheet {
  readonly gap = input.required<GapCard>();
  readonly candidate = input.required<GapCandidateView>();

  private readonly api = inject(ArtistApi);
  private readonly offers = inject(GapOffers);
  private readonly time = inject(CalendarTime);
  protected readonly sheets = inject(OpenSheet);
  protected readonly sending = new Mutation();

  protected readonly summary = computed(() => {
    const { who: client, source } = this.candidate();
    const { zones, style, neededMinutes: durationMin } = source;
    const { startsAt } = this.gap();
    return smartFillSummary({ client, zones, style, startsAt, durationMin, tz: this.time.tz() });
  });

  protected offer(): void {
    const { who, source } = this.candidate();
    const { submissionId, neededMinutes: durationMin } = source;
    const { startsAt } = this.gap();
    this.sending.send(this.api.offerGap(submissionId, { startsAt, durationMin }), {
      task: msg('proporre l’orario a {who}'),
      values: { who },
      fallback: GAP_OFFER_ERROR,
      stored: ({ slot }) => this.offers.note({ who, submissionId, slotId: slot.id }),
      done: () => this.sheets.close(),
      // Only responses with these statuses explain what is wrong with the offer.
      failed: (error) =>
        isNoResponseError(error) || [409, 429].includes(httpStatus(error) ?? 0)
          ? undefined
          : () => translate(GAP_OFFER_ERROR),
    });
  }
}
