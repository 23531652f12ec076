import { Component, computed, inject, input, output, signal } from '@angular/core';
import type { Account } from '../../../../../contract/account.ts';
import { AccountApi } from '../../../core/api/account-api.ts';
import type { ServerResource } from '../../../core/server-state/server-resource.ts';
import { errorCode, isWrongPasswordError } from '../../../core/http/http.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { msg } from '../../../domain/translate.ts';
import { normalizeEmail } from '../../../domain/contacts/typed-email.ts';
import { Button } from '../../../ui/button.ts';
import { PasswordField } from '../../../ui/password-field.ts';
import { Sentence } from '../../../ui/sentence.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { accountEmailError } from '../account-rules.ts';

/** Emails a link to the new email address. The account switches to it once the link is opened. */
@Component({
  selector: 'vl-account-email-sheet',
  imports: [Button, PasswordField, Sentence, Sheet, SheetTitle, TextInput, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Cambia email' | tr }}</vl-sheet-title>
      @if (sentTo(); as address) {
        <p class="done" role="status">
          <vl-sentence
            [text]="
              'Controlla la posta: ho scritto a {email}. Apri il link entro 24 ore e l’email cambia.' | tr
            "
            [value]="address"
          />
        </p>
      } @else {
        <p class="vl-p-help">
          {{ 'Ti mando un link al nuovo indirizzo: l’email cambia quando lo apri.' | tr }}
        </p>
        @if (pending(); as address) {
          <p class="pending">
            <vl-sentence [text]="'In attesa di conferma: {email}' | tr" [value]="address" />
          </p>
        }
        <form class="fields" novalidate (submit)="send($event)">
          <input
            #field
            vl-input
            type="email"
            name="email"
            autocomplete="email"
            inputmode="email"
            [placeholder]="'Nuova email' | tr"
            [attr.aria-label]="'Nuova email' | tr"
            [invalid]="faulty() === 'email'"
            [value]="email()"
            (input)="type(field.value)"
          />
          @if (hasPassword()) {
            <vl-password-field
              name="password"
              [placeholder]="'La tua password' | tr"
              [invalid]="faulty() === 'password'"
              [(value)]="password"
            />
          }
          @if (sending.error(); as failure) {
            <p class="error" role="alert">{{ failure }}</p>
          }
          <button type="submit" vl-button="primary-md" block [disabled]="sending.busy()">
            {{ sending.busy() ? ('Un attimo…' | tr) : ('Mandami il link' | tr) }}
          </button>
        </form>
      }
    </vl-sheet>
  `,
  styleUrl: './sheets.css',
})
export class AccountEmailSheet {
  readonly account = input.required<ServerResource<Account>>();
  readonly hasPassword = input.required<boolean>();
  readonly closed = output();

  private readonly api = inject(AccountApi);
  protected readonly sending = new Mutation();
  /** New email address that hasn't been confirmed yet. */
  protected readonly pending = computed(() => this.account().value()?.pendingEmail);
  protected readonly email = signal('');
  protected readonly password = signal('');
  protected readonly sentTo = signal<string | null>(null);
  /** The field that the error is about. */
  protected readonly faulty = signal<'email' | 'password' | null>(null);

  protected type(email: string): void {
    this.email.set(email);
    this.faulty.set(null);
    this.sending.clearError();
  }

  protected send(event: Event): void {
    event.preventDefault();
    if (this.sending.busy()) return;
    const newEmail = normalizeEmail(this.email());
    const password = this.hasPassword() ? this.password() : undefined;
    const emailProblem = accountEmailError(newEmail, this.account().value()?.email ?? '');
    this.faulty.set(emailProblem ? 'email' : password === '' ? 'password' : null);
    if (this.faulty()) {
      this.sending.setError(emailProblem ?? msg('Scrivi la tua password: serve a confermare che sei tu.'));
      return;
    }
    this.sending.send(this.api.changeEmail({ newEmail, ...(password && { password }) }), {
      task: msg('mandare il link per cambiare email'),
      fallback: msg('Il link non è partito. Controlla la connessione e riprova.'),
      stored: ({ pendingEmail }) => this.account().update((account) => ({ ...account, pendingEmail })),
      done: ({ pendingEmail }) => this.sentTo.set(pendingEmail),
      failed: (error) => {
        if (isWrongPasswordError(error)) this.faulty.set('password');
        else if (errorCode(error) === 'EMAIL_TAKEN') this.faulty.set('email');
      },
    });
  }
}
