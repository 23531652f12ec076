import { Component, booleanAttribute, computed, input, output } from '@angular/core';
import type { Mutation } from '../../../core/server-state/mutation.ts';
import { translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';

/**
 * Asks for confirmation before a member is removed or leaves, and explains what that means. If the last one
 * leaves, the studio closes.
 */
@Component({
  selector: 'vl-member-remove-sheet',
  imports: [Button, Callout, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      @if (closes()) {
        <vl-sheet-title>{{ 'Uscire e chiudere lo studio?' | tr }}</vl-sheet-title>
        <p class="vl-p-help">
          {{
            'Nel team non c’è nessun altro: se esci, lo studio chiude per sempre e la sua pagina sparisce. Avvisiamo noi chi aspetta ancora un artista.'
              | tr
          }}
        </p>
      } @else if (self()) {
        <vl-sheet-title>{{ 'Uscire dal team?' | tr }}</vl-sheet-title>
        <p class="vl-p-help">
          {{
            'Non vedrai più lo studio e le sue richieste. I tuoi appuntamenti restano nel tuo calendario. Per tornare serve un nuovo invito.'
              | tr
          }}
        </p>
      } @else {
        <vl-sheet-title>{{ 'Rimuovere {name} dal team?' | tr: { name: name() } }}</vl-sheet-title>
        <p class="vl-p-help">
          {{
            'Non vedrà più lo studio e le sue richieste. I suoi appuntamenti restano nel suo calendario. Puoi invitarlo di nuovo quando vuoi.'
              | tr
          }}
        </p>
      }
      @if (moving(); as text) {
        <p class="vl-p-help">{{ text }}</p>
        <p class="vl-p-help">
          {{
            'Chi ha prenotato senza lasciare l’email va avvisato prima: poi non compare più nell’agenda dello studio.'
              | tr
          }}
        </p>
      }
      @if (removal().error(); as text) {
        <vl-callout
          alert
          [heading]="removal().heading((self() ? 'Sei ancora nel team' : 'Non rimosso') | tr)"
        >
          {{ text }}
        </vl-callout>
      }
      <button
        type="button"
        vl-button="danger-outline"
        block
        [disabled]="removal().busy()"
        [attr.aria-busy]="removal().busy() || null"
        (click)="confirm.emit()"
      >
        {{ (closes() ? 'Esci e chiudi lo studio' : self() ? 'Esci dal team' : 'Rimuovi dal team') | tr }}
      </button>
    </vl-sheet>
  `,
  styles: `
    p + p {
      margin-top: 10px;
    }
    vl-callout {
      margin-top: 14px;
    }
    button {
      min-height: var(--vl-tall);
      margin-top: 18px;
      font-size: var(--vl-size-lead);
    }
  `,
})
export class MemberRemoveSheet {
  readonly name = input.required<string>();
  readonly self = input(false, { transform: booleanAttribute });
  /** True for the last member: the studio closes when they leave. */
  readonly closes = input(false, { transform: booleanAttribute });
  /** Number of the member's upcoming appointments in the studio. */
  readonly appointments = input.required<number>();
  readonly removal = input.required<Mutation>();
  readonly confirm = output();
  readonly closed = output();

  /** Explains what happens to the member's upcoming appointments. */
  protected readonly moving = computed(() => {
    const n = this.appointments();
    if (!n) return '';
    if (this.self()) {
      return n === 1
        ? translate(
            'Un tuo appuntamento cambia indirizzo o è da spostare: se abbiamo l’email del cliente, lo avvisiamo noi. Prima controlla che la tua pagina dica dove lavorerai.',
          )
        : translate(
            '{n} tuoi appuntamenti cambiano indirizzo o sono da spostare: avvisiamo noi i clienti di cui abbiamo l’email. Prima controlla che la tua pagina dica dove lavorerai.',
            { n },
          );
    }
    return n === 1
      ? translate(
          'Un suo appuntamento cambia indirizzo o è da spostare: se abbiamo l’email del cliente, lo avvisiamo noi.',
        )
      : translate(
          '{n} suoi appuntamenti cambiano indirizzo o sono da spostare: avvisiamo noi i clienti di cui abbiamo l’email.',
          { n },
        );
  });
}
