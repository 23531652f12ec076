import { Component, input, model, output } from '@angular/core';
import type { ProfileClaim } from '../../../../../contract/admin.ts';
import { REJECTION_NOTE_MAX } from '../../../../../contract/limits.ts';
import type { Mutation } from '../../../core/server-state/mutation.ts';
import { CharCounter } from '../../../ui/char-counter.ts';
import { SendButton } from '../../../ui/send-button.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { TextArea } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';

/** Sheet for rejecting a claim. The claimant receives the reason, if there is one. */
@Component({
  selector: 'vl-admin-reject-sheet',
  imports: [CharCounter, SendButton, Sheet, SheetTitle, TextArea, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Rifiuta la richiesta' | tr }}</vl-sheet-title>
      <p class="vl-p-help">
        {{
          'A {email} arriva una mail: non siamo riusciti a verificare che la pagina di {name} sia sua. Se vuoi, scrivi il motivo: lo legge lì.'
            | tr: { email: claim().email, name: claim().unclaimed.displayName }
        }}
      </p>
      <div class="fields">
        <div>
          <textarea
            #field
            vl-textarea
            [attr.maxlength]="max"
            [attr.aria-label]="'Il motivo, se vuoi' | tr"
            [placeholder]="'Il motivo, se vuoi (es. l’Instagram non risponde)' | tr"
            [value]="reason()"
            (input)="reason.set(field.value)"
          ></textarea>
          <vl-char-counter [count]="reason().length" [max]="max" />
        </div>
        <vl-send-button
          [failure]="rejecting().heading('Non è stata rifiutata' | tr)"
          [error]="rejecting().error()"
          [busy]="rejecting().busy()"
          (send)="send.emit()"
        >
          {{ 'Rifiuta la richiesta' | tr }}
        </vl-send-button>
      </div>
    </vl-sheet>
  `,
  styleUrl: '../facts.css',
})
export class AdminRejectSheet {
  readonly claim = input.required<ProfileClaim>();
  readonly reason = model.required<string>();
  readonly rejecting = input.required<Mutation>();
  readonly send = output();
  readonly closed = output();

  protected readonly max = REJECTION_NOTE_MAX;
}
