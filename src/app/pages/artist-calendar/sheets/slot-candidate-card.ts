import { Component, computed, inject, input } from '@angular/core';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { FitLabel } from '../../../ui/fit-label.ts';
import { Tr } from '../../../ui/tr.ts';
import { SentOffers } from './sent-offers.ts';
import type { MatchView } from './slot-view.ts';

/** A client who would fit an open slot, with a button to offer it by email. */
@Component({
  selector: 'vl-cal-slot-match',
  imports: [Button, Card, FitLabel, Tr],
  template: `
    <vl-card tone="outlined">
      @let person = match();
      <div class="head">
        <strong>{{ person.who }}</strong>
        @if (person.fit; as fit) {
          <vl-fit-label [label]="fit" />
        } @else {
          <span>{{ 'In lista d’attesa' | tr }}</span>
        }
      </div>
      @if (person.what) {
        <p>{{ person.what }}</p>
      }
      @if (isSent()) {
        <p class="vl-note-lime" role="status">
          <span aria-hidden="true">✓ </span>{{ 'Proposta inviata' | tr }}
        </p>
      } @else {
        <button
          type="button"
          vl-button="primary-s"
          block
          [disabled]="sending.busy()"
          [attr.aria-busy]="sending.busy() || null"
          (click)="offerMatch()"
        >
          {{ person.cta }}
        </button>
        @if (sending.error(); as text) {
          <p class="vl-problem" role="alert">{{ text }}</p>
        }
      }
    </vl-card>
  `,
  styleUrl: './slot-cards.css',
})
export class SlotCandidateCard {
  readonly slotId = input.required<string>();
  readonly match = input.required<MatchView>();

  private readonly api = inject(ArtistApi);
  private readonly sent = inject(SentOffers);
  protected readonly sending = new Mutation();
  protected readonly isSent = computed(() => this.sent.has(this.slotId(), this.match().key));

  protected offerMatch(): void {
    const slotId = this.slotId();
    const { key, submissionIds, waitlistIds } = this.match();
    this.sending.send(this.api.offerOpenSlot(slotId, submissionIds, waitlistIds), {
      task: msg('proporre il posto libero'),
      fallback: msg('Proposta non inviata. Controlla la connessione e riprova.'),
      stored: ({ offered }) => {
        if (offered) this.sent.add(slotId, key);
      },
      done: ({ offered }) => {
        if (!offered)
          this.sending.setError(msg('Non ha lasciato un’email: non gli arriva niente. Contattalo tu.'));
      },
    });
  }
}
