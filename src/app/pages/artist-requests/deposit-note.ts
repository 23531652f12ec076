import { Component, computed, inject, input, output, signal } from '@angular/core';
import type { ArtistRequestDetail } from '../../../../contract/requests.ts';
import type { DepositNote } from '../../../../contract/shared.ts';
import { ArtistApi } from '../../core/api/artist-api.ts';
import { Mutation } from '../../core/server-state/mutation.ts';
import { formatMoney } from '../../domain/money.ts';
import { msg, translate } from '../../domain/translate.ts';
import { Button } from '../../ui/button.ts';
import { Callout } from '../../ui/callout.ts';
import { Tr } from '../../ui/tr.ts';
import { Well } from '../../ui/well.ts';
import { ArtistRequestsStore } from './artist-requests-store.ts';

/** Shows what the artist has said about a client's deposit, with buttons to correct it. */
@Component({
  selector: 'vl-deposit-note',
  imports: [Button, Callout, Tr, Well],
  template: `
    <vl-well variant="note">
      <p>{{ text() }}</p>
      <div class="actions">
        @if (note().received !== true) {
          <button type="button" vl-button="secondary-s" [disabled]="sending.busy()" (click)="say(true)">
            {{ 'Caparra ricevuta' | tr }}
          </button>
        }
        @if (note().received !== false) {
          <button
            type="button"
            vl-button="secondary-s"
            [disabled]="sending.busy()"
            (click)="armed() ? say(false) : armed.set(true)"
          >
            {{ (armed() ? 'Tocca ancora: il cliente viene avvisato' : 'Non vale più') | tr }}
          </button>
        }
      </div>
      @if (sending.error(); as problem) {
        <vl-callout alert [heading]="sending.heading('Non salvato' | tr)">{{ problem }}</vl-callout>
      }
    </vl-well>
  `,
  styles: `
    :host {
      display: block;
    }
    p {
      font-size: var(--vl-size-body);
      line-height: 1.5;
    }
    .actions {
      display: flex;
      flex-wrap: wrap;
      gap: 8px;
      margin-top: 10px;
    }
    vl-callout {
      margin-top: 10px;
    }
  `,
})
export class DepositNoteWidget {
  readonly note = input.required<DepositNote>();
  readonly requestId = input.required<string>();
  readonly changed = output<ArtistRequestDetail>();

  private readonly api = inject(ArtistApi);
  private readonly store = inject(ArtistRequestsStore);
  protected readonly sending = new Mutation();
  /** True after the first tap. The second one notifies the client. */
  protected readonly armed = signal(false);

  protected readonly text = computed(() => {
    const { received, amountCents } = this.note();
    return translate(TEXTS[`${received}`], { amount: formatMoney(amountCents) });
  });

  protected say(received: boolean): void {
    this.sending.send(this.api.noteDeposit(this.requestId(), received), {
      task: msg('aggiornare il cliente sulla caparra'),
      fallback: msg('Non siamo riusciti a salvarlo. Controlla la connessione e riprova.'),
      stored: () => this.store.invalidate(),
      done: (request) => {
        this.armed.set(false);
        this.changed.emit(request);
      },
    });
  }
}

const TEXTS = {
  true: msg(
    'Risulta che hai la sua caparra di {amount}. Se non è mai arrivata, se l’hai restituita o se al cliente non spetta più, segna che non vale più.',
  ),
  null: msg('Non hai confermato la caparra di {amount}: il cliente può averla già versata.'),
  false: msg('La caparra di {amount} non vale più.'),
};
