import { Component, computed, inject, input, output } from '@angular/core';
import type { Account } from '../../../../../contract/account.ts';
import { MAX_NAME_LENGTH } from '../../../../../contract/limits.ts';
import { AccountApi } from '../../../core/api/account-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import type { ServerResource } from '../../../core/server-state/server-resource.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { formState } from '../../../ui/form-state.ts';
import { Sentence } from '../../../ui/sentence.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { accountNameError } from '../account-rules.ts';
import { accountShortName } from './account-groups.ts';

@Component({
  selector: 'vl-account-name-sheet',
  imports: [Button, Sentence, Sheet, SheetTitle, TextInput, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Il tuo nome' | tr }}</vl-sheet-title>
      <p class="vl-p-help">
        @if (preview()) {
          <vl-sentence [text]="'I tatuatori a cui scrivi lo vedono così: {name}.' | tr" [value]="preview()" />
        } @else {
          {{ 'I tatuatori a cui scrivi vedono il nome e l’iniziale del cognome.' | tr }}
        }
      </p>
      <form class="fields" novalidate (submit)="save($event)">
        <input
          #field
          vl-input
          name="name"
          autocomplete="name"
          autocapitalize="words"
          [attr.maxlength]="longest"
          [placeholder]="'Nome e cognome' | tr"
          [attr.aria-label]="'Nome e cognome' | tr"
          [invalid]="sending.error() !== null"
          [value]="value()"
          (input)="type(field.value)"
        />
        @if (sending.error(); as failure) {
          <p class="error" role="alert">{{ failure }}</p>
        }
        <button type="submit" vl-button="primary-md" block [disabled]="sending.busy()">
          {{ sending.busy() ? ('Un attimo…' | tr) : ('Salva' | tr) }}
        </button>
      </form>
    </vl-sheet>
  `,
  styleUrl: './sheets.css',
})
export class AccountNameSheet {
  readonly account = input.required<ServerResource<Account>>();
  readonly closed = output();

  private readonly api = inject(AccountApi);
  private readonly auth = inject(AuthService);
  protected readonly sending = new Mutation();
  protected readonly longest = MAX_NAME_LENGTH;
  protected readonly value = formState(() => this.account().value()?.name ?? '');
  protected readonly preview = computed(() => accountShortName(this.value()));

  protected type(name: string): void {
    this.value.set(name);
    this.sending.clearError();
  }

  protected save(event: Event): void {
    event.preventDefault();
    if (this.sending.busy()) return;
    const name = this.value().trim().replace(/\s+/g, ' ');
    const problem = accountNameError(name);
    if (problem) {
      this.sending.setError(problem);
      return;
    }
    this.sending.send(this.api.updateMe({ name }), {
      task: msg('salvare il tuo nome'),
      fallback: msg('Il nome non si è salvato. Controlla la connessione e riprova.'),
      stored: (user) => {
        this.account().update((account) => ({ ...account, name: user.name || name }));
        void this.auth.refreshSession();
      },
      done: () => this.closed.emit(),
    });
  }
}
