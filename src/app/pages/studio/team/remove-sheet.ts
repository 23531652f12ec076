import { Component, booleanAttribute, input, output } from '@angular/core';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';

/** Says what a removal ends, before it does: somebody else's, or the own one. */
@Component({
  selector: 'vl-member-remove-sheet',
  imports: [Button, Callout, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      @if (self()) {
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
      @if (error(); as text) {
        <vl-callout alert [heading]="(self() ? 'Sei ancora nel team' : 'Non rimosso') | tr">
          {{ text }}
        </vl-callout>
      }
      <button
        type="button"
        vl-button="danger-outline"
        block
        [disabled]="busy()"
        [attr.aria-busy]="busy() || null"
        (click)="confirm.emit()"
      >
        {{ (self() ? 'Esci dal team' : 'Rimuovi dal team') | tr }}
      </button>
    </vl-sheet>
  `,
  styles: `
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
  readonly busy = input(false, { transform: booleanAttribute });
  readonly error = input<string | null>(null);
  readonly confirm = output();
  readonly closed = output();
}
