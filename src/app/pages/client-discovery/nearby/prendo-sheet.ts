import { Component, computed, inject, input, model, output, signal } from '@angular/core';
import type { WalkIn } from '../../../../../contract/discovery.ts';
import { MAX_NAME_LENGTH } from '../../../../../contract/limits.ts';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { StorageService } from '../../../core/device/storage.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { msg } from '../../../domain/translate.ts';
import { Field } from '../../../ui/field.ts';
import { TextArea } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { VISITOR_PROBLEM_ID, VisitorSheet } from '../../public-artist/visitor-sheet.ts';
import { rememberRequestedSlot } from './requested-slots.ts';
import {
  claimBody,
  claimErrorText,
  type ClaimField,
  claimInvalidFields,
  type WalkInClaimDraft,
} from './claim-form.ts';

/** Sheet for requesting an open slot on the walk-in board. */
@Component({
  selector: 'vl-walkin-prendo-sheet',
  imports: [Field, TextArea, Tr, VisitorSheet],
  template: `
    <vl-visitor-sheet
      [heading]="'Lo prendo io' | tr"
      [lead]="'Lo slot resta sul tabellone finché il tatuatore non conferma.' | tr"
      [action]="'Mandalo' | tr"
      [problem]="error()"
      [busy]="sending.busy()"
      (send)="send()"
      (closed)="closed.emit()"
    >
      <ng-template>
        <vl-field
          autocomplete="name"
          [label]="'Nome' | tr"
          [maxlength]="maxName"
          [invalid]="isInvalid('name')"
          [describedBy]="describedBy('name')"
          [value]="draft().name"
          (valueChange)="write('name', $event)"
        />
        <vl-field
          autocomplete="email"
          [label]="'Email' | tr"
          [invalid]="isInvalid('email')"
          [describedBy]="describedBy('email')"
          [value]="draft().email"
          (valueChange)="write('email', $event)"
        />
        <textarea
          #note
          vl-textarea
          h="90"
          [placeholder]="'Cosa vorresti farti' | tr"
          [attr.aria-label]="'Cosa vorresti farti (facoltativo)' | tr"
          [invalid]="isInvalid('note')"
          [attr.aria-describedby]="describedBy('note')"
          [value]="draft().note"
          (input)="write('note', note.value)"
        ></textarea>
      </ng-template>
    </vl-visitor-sheet>
  `,
})
export class WalkinPrendoSheet {
  readonly row = input.required<WalkIn>();
  readonly draft = model.required<WalkInClaimDraft>();
  /**
   * Called once the request is saved. A callback instead of an output, because the sheet may be closed by
   * then.
   */
  readonly sent = input.required<(row: WalkIn) => void>();
  readonly closed = output();

  private readonly api = inject(DiscoverApi);
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);

  protected readonly maxName = MAX_NAME_LENGTH;
  private readonly invalid = signal<readonly ClaimField[]>([]);
  protected readonly sending = new Mutation();
  protected readonly error = computed(() => claimErrorText(this.invalid()) || this.sending.error());

  protected isInvalid(field: ClaimField): boolean {
    return this.invalid().includes(field);
  }

  protected describedBy(field: ClaimField): string | null {
    return this.isInvalid(field) ? VISITOR_PROBLEM_ID : null;
  }

  protected write(field: ClaimField, text: string): void {
    this.draft.update((draft) => ({ ...draft, [field]: text }));
    const wrong = claimInvalidFields(this.draft());
    this.invalid.update((marked) => marked.filter((other) => wrong.includes(other)));
  }

  protected send(): void {
    if (this.sending.busy()) return;
    this.sending.clearError();
    this.invalid.set(claimInvalidFields(this.draft()));
    if (this.invalid().length) return;
    const row = this.row();
    this.sending.send(this.api.claimWalkIn(row.id, claimBody(this.draft())), {
      task: msg('chiedere il posto'),
      fallback: msg('Non siamo riusciti a mandare la richiesta. Controlla la connessione e riprova.'),
      stored: () => {
        if (!this.auth.user()) rememberRequestedSlot(this.storage, row.id);
        this.sent()(row);
      },
      done: () => {
        this.draft.update((draft) => ({ ...draft, note: '' }));
        this.closed.emit();
      },
    });
  }
}
