import { Component, effect, inject, input, output, signal } from '@angular/core';
import type { ProfileClaim } from '../../../../../contract/admin.ts';
import { REJECTION_NOTE_MAX } from '../../../../../contract/limits.ts';
import { AdminApi } from '../../../core/api/admin-api.ts';
import { httpStatus } from '../../../core/http.ts';
import { Sending } from '../../../core/sending.ts';
import { msg } from '../../../domain/translate.ts';
import { CharCounter } from '../../../ui/char-counter.ts';
import { SendButton } from '../../../ui/send-button.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { TextArea } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';

/** Refuses a claim. The claimant reads the reason, when there is one. */
@Component({
  selector: 'vl-admin-reject-sheet',
  imports: [CharCounter, SendButton, Sheet, SheetContent, SheetTitle, TextArea, Tr],
  template: `
    <vl-sheet [open]="!!claim()" (closed)="closed.emit()">
      <ng-template vlSheetContent>
        @if (claim(); as shown) {
          <vl-sheet-title>{{ 'Rifiuta la richiesta' | tr }}</vl-sheet-title>
          <p class="vl-p-help">
            {{
              'A {email} arriva una mail: non siamo riusciti a verificare che la pagina di {name} sia sua. Se vuoi, scrivi il motivo: lo legge lì.'
                | tr: { email: shown.email, name: shown.unclaimed.displayName }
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
              [failure]="'Non è stata rifiutata' | tr"
              [error]="sending.error()"
              [busy]="sending.busy()"
              (send)="submit(shown)"
            >
              {{ 'Rifiuta la richiesta' | tr }}
            </vl-send-button>
          </div>
        }
      </ng-template>
    </vl-sheet>
  `,
  styleUrl: '../facts.css',
})
export class AdminRejectSheet {
  readonly claim = input<ProfileClaim | null>(null);
  readonly rejected = output<{ id: string; note: string | null }>();
  /** Somebody else has decided the claim, or it is gone. */
  readonly stale = output();
  readonly closed = output();

  private readonly api = inject(AdminApi);
  protected readonly sending = new Sending();
  protected readonly max = REJECTION_NOTE_MAX;

  protected readonly reason = signal('');
  private lastId?: string;

  constructor() {
    // What was typed for a claim is still there when it is opened again.
    effect(() => {
      const id = this.claim()?.id;
      if (!id || id === this.lastId) return;
      this.lastId = id;
      this.reason.set('');
      this.sending.forgive();
    });
  }

  protected submit({ id }: ProfileClaim): void {
    const note = this.reason().trim().slice(0, REJECTION_NOTE_MAX);
    this.sending.send(this.api.rejectClaim(id, note ? { note } : {}), {
      fallback: msg('Non è partita. Controlla la connessione e riprova.'),
      done: () => this.rejected.emit({ id, note: note || null }),
      failed: (error) => {
        if ([404, 409].includes(httpStatus(error) ?? 0)) this.stale.emit();
      },
    });
  }
}
