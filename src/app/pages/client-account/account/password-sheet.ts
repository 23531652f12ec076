import { Component, computed, inject, input, output, signal } from '@angular/core';
import type { Account } from '../../../../../contract/account.ts';
import { MIN_PASSWORD_LENGTH } from '../../../../../contract/limits.ts';
import { AccountApi } from '../../../core/api/account-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import type { ServerResource } from '../../../core/server-state/server-resource.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { PasswordField } from '../../../ui/password-field.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { accountPasswordError } from '../account-rules.ts';

/** Changes the password, or sets the first one for a client who signs in with Google. */
@Component({
  selector: 'vl-account-password-sheet',
  imports: [Button, PasswordField, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>
        {{ hasPassword() ? ('Cambia password' | tr) : ('Imposta una password' | tr) }}
      </vl-sheet-title>
      @if (done(); as text) {
        <p class="done" role="status">{{ text }}</p>
      } @else {
        <p class="vl-p-help">
          {{
            hasPassword()
              ? ('Dopo il cambio esci da tutti gli altri dispositivi: lì serve la nuova password.' | tr)
              : ('Entri con Google. Con una password puoi entrare anche con la tua email.' | tr)
          }}
        </p>
        <form class="fields" novalidate (submit)="save($event)">
          @if (hasPassword()) {
            <vl-password-field
              name="current-password"
              [placeholder]="'Password attuale' | tr"
              [(value)]="current"
              [(visible)]="visible"
            />
          }
          <vl-password-field
            name="new-password"
            autocomplete="new-password"
            [placeholder]="'Nuova password' | tr"
            [(value)]="next"
            [(visible)]="visible"
          />
          <p class="hint">{{ 'Almeno 8 caratteri.' | tr }}</p>
          @if (sending.error(); as failure) {
            <p class="error" role="alert">{{ failure }}</p>
          }
          <button type="submit" vl-button="primary-md" block [disabled]="sending.busy()">
            {{ sending.busy() ? ('Un attimo…' | tr) : ('Salva la password' | tr) }}
          </button>
        </form>
      }
    </vl-sheet>
  `,
  styleUrl: './sheets.css',
})
export class AccountPasswordSheet {
  readonly account = input.required<ServerResource<Account>>();
  readonly hasPassword = input.required<boolean>();
  readonly closed = output();

  private readonly api = inject(AccountApi);
  protected readonly sending = new Mutation();
  protected readonly current = signal('');
  protected readonly next = signal('');
  protected readonly visible = signal(false);
  private readonly revoked = signal<number | null>(null);
  protected readonly done = computed(() => {
    const n = this.revoked();
    if (n === null) return '';
    if (n === 0) return translate('Fatto. La prossima volta entra con la nuova password.');
    return n === 1
      ? translate('Fatto. Sei uscito da un altro dispositivo: lì serve la nuova password.')
      : translate('Fatto. Sei uscito da altri {n} dispositivi: lì serve la nuova password.', { n });
  });

  protected save(event: Event): void {
    event.preventDefault();
    if (this.sending.busy()) return;
    const newPassword = this.next();
    const currentPassword = this.hasPassword() ? this.current() : undefined;
    const problem = passwordProblem(newPassword, currentPassword);
    if (problem) {
      this.sending.setError(problem);
      return;
    }
    const body = { newPassword, ...(currentPassword && { currentPassword }) };
    this.sending.send(this.api.changePassword(body), {
      task: msg('cambiare la password'),
      fallback: msg('La password non si è salvata. Controlla la connessione e riprova.'),
      stored: ({ revokedSessions }) =>
        this.account().update((account) => ({
          ...account,
          hasPassword: true,
          pendingEmail: null,
          activeSessions: Math.max(1, account.activeSessions - revokedSessions),
        })),
      done: ({ revokedSessions }) => this.revoked.set(revokedSessions),
    });
  }
}

function passwordProblem(next: string, current: string | undefined): string | null {
  if (current === '') return msg('Scrivi la password che usi adesso.');
  return next.length < MIN_PASSWORD_LENGTH
    ? msg('La nuova password è troppo corta: almeno 8 caratteri.')
    : accountPasswordError(next);
}
