import { Component, computed, effect, inject, input, output, signal, untracked } from '@angular/core';
import type { WalkIn } from '../../../../../contract/discovery.ts';
import { MAX_NAME_LENGTH } from '../../../../../contract/limits.ts';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { Sending } from '../../../core/sending.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { StorageService } from '../../../core/storage.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Field } from '../../../ui/field.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { TextArea } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { rememberAsked } from './asked-places.ts';
import {
  claimBody,
  claimDraftFor,
  claimErrorText,
  type ClaimField,
  claimInvalidFields,
} from './claim-form.ts';

/** Asks an artist for a free place. What was typed is there again for the next one. */
@Component({
  selector: 'vl-walkin-prendo-sheet',
  imports: [Button, Callout, Field, Sheet, SheetContent, SheetTitle, TextArea, Tr],
  template: `
    <vl-sheet [open]="row() !== null" (closed)="closed.emit()">
      <ng-template vlSheetContent>
        <vl-sheet-title>{{ 'Lo prendo io' | tr }}</vl-sheet-title>
        <p class="vl-p-help">{{ 'Lo slot resta sul tabellone finché il tatuatore non conferma.' | tr }}</p>
        <form class="vl-fields" novalidate (submit)="send($event)">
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
          @if (error(); as text) {
            <vl-callout alert [id]="errorId">{{ text }}</vl-callout>
          }
          <button
            type="submit"
            vl-button="primary-md"
            block
            [disabled]="sending.busy()"
            [attr.aria-busy]="sending.busy() || null"
          >
            {{ 'Mandalo' | tr }}
          </button>
        </form>
      </ng-template>
    </vl-sheet>
  `,
  styles: `
    form {
      margin-top: 16px;
    }
  `,
})
export class WalkinPrendoSheet {
  /** The place that is being asked for; the sheet is open while there is one. */
  readonly row = input<WalkIn | null>(null);
  readonly closed = output();
  readonly sent = output<{ readonly id: string; readonly queued: boolean }>();

  private readonly api = inject(DiscoverApi);
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);

  protected readonly errorId = 'vl-prendo-error';
  protected readonly maxName = MAX_NAME_LENGTH;
  protected readonly draft = signal(claimDraftFor(null));
  private readonly invalid = signal<readonly ClaimField[]>([]);
  protected readonly sending = new Sending();
  /** Whatever becomes of the last one that was sent doesn't concern the place that is open now. */
  private readonly sentFor = signal<string | null>(null);
  protected readonly error = computed(
    () => claimErrorText(this.invalid()) || (this.sentFor() === this.row()?.id ? this.sending.error() : null),
  );

  constructor() {
    effect(() => {
      if (this.row()) untracked(() => this.begin());
    });
  }

  protected isInvalid(field: ClaimField): boolean {
    return this.invalid().includes(field);
  }

  protected describedBy(field: ClaimField): string | null {
    return this.isInvalid(field) ? this.errorId : null;
  }

  protected write(field: ClaimField, text: string): void {
    this.draft.update((draft) => ({ ...draft, [field]: text }));
    const wrong = claimInvalidFields(this.draft());
    this.invalid.update((marked) => marked.filter((other) => wrong.includes(other)));
  }

  protected send(event: Event): void {
    event.preventDefault();
    const id = this.row()?.id;
    if (!id || this.sending.busy()) return;
    this.sending.forgive();
    this.invalid.set(claimInvalidFields(this.draft()));
    if (this.invalid().length) return;
    this.sentFor.set(id);
    this.sending.send(this.api.claimWalkIn(id, claimBody(this.draft())), {
      fallback: msg('Non siamo riusciti a mandare la richiesta. Controlla la connessione e riprova.'),
      stored: () => {
        if (!this.auth.user()) rememberAsked(this.storage, id);
      },
      done: ({ queued }) => {
        this.sent.emit({ id, queued });
        if (this.row()?.id !== id) return;
        this.draft.update((draft) => ({ ...draft, note: '' }));
        this.closed.emit();
      },
    });
  }

  private begin(): void {
    const known = claimDraftFor(this.auth.user());
    this.draft.update(({ name, email, note }) => ({
      name: name || known.name,
      email: email || known.email,
      note,
    }));
    this.invalid.set([]);
    this.sending.forgive();
  }
}
