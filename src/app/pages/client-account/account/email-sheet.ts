import { Component, booleanAttribute, effect, inject, input, output, signal, untracked } from '@angular/core';
import { AccountApi } from '../../../core/api/account-api.ts';
import { Sending } from '../../../core/sending.ts';
import { msg } from '../../../domain/translate.ts';
import { normalizeEmail } from '../../../domain/typed-email.ts';
import { Button } from '../../../ui/button.ts';
import { PasswordField } from '../../../ui/password-field.ts';
import { Sentence } from '../../../ui/sentence.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { accountEmailError } from '../account-rules.ts';

/** Mails a link to the new address. The account moves there once it has been opened. */
@Component({
  selector: 'vl-account-email-sheet',
  imports: [Button, PasswordField, Sentence, Sheet, SheetContent, SheetTitle, TextInput, Tr],
  template: `
    <vl-sheet [open]="open()" (closed)="closed.emit()">
      <ng-template vlSheetContent>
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
              [invalid]="sending.error() !== null"
              [value]="email()"
              (input)="type(field.value)"
            />
            @if (hasPassword()) {
              <vl-password-field
                name="password"
                [placeholder]="'La tua password' | tr"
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
      </ng-template>
    </vl-sheet>
  `,
  styleUrl: './sheets.css',
})
export class AccountEmailSheet {
  readonly open = input(false, { transform: booleanAttribute });
  /** The confirmed address. */
  readonly current = input('');
  /** One that waits for its link to be opened. */
  readonly pending = input<string | null>(null);
  readonly hasPassword = input(true);
  readonly requested = output<string>();
  readonly closed = output();

  private readonly api = inject(AccountApi);
  protected readonly sending = new Sending();
  protected readonly email = signal('');
  protected readonly password = signal('');
  protected readonly sentTo = signal<string | null>(null);

  constructor() {
    effect(() => {
      if (this.open()) untracked(() => this.startAfresh());
    });
  }

  protected type(email: string): void {
    this.email.set(email);
    this.sending.forgive();
  }

  protected send(event: Event): void {
    event.preventDefault();
    if (this.sending.busy()) return;
    const newEmail = normalizeEmail(this.email());
    const password = this.hasPassword() ? this.password() : undefined;
    const problem =
      accountEmailError(newEmail, this.current()) ??
      (password === '' ? msg('Scrivi la tua password: serve a confermare che sei tu.') : null);
    if (problem) {
      this.sending.refuse(problem);
      return;
    }
    this.sending.send(this.api.changeEmail({ newEmail, ...(password && { password }) }), {
      fallback: msg('Il link non è partito. Controlla la connessione e riprova.'),
      done: ({ pendingEmail }) => {
        this.sentTo.set(pendingEmail);
        this.requested.emit(pendingEmail);
      },
    });
  }

  private startAfresh(): void {
    this.email.set('');
    this.password.set('');
    this.sentTo.set(null);
    this.sending.forgive();
  }
}
