import { Component, DestroyRef, computed, inject, input, output, signal } from '@angular/core';
import { AccountApi } from '../../../core/api/account-api.ts';
import { AppointmentsApi } from '../../../core/api/appointments-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { slotWhenText } from '../../../domain/dates/date-texts.ts';
import { DELETE_CONFIRM_WORD, deleteWordMatches, localizedDeleteWord } from '../../../domain/delete-word.ts';
import { joinWithAnd } from '../../../domain/short-texts.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { PasswordField } from '../../../ui/password-field.ts';
import { Sentence } from '../../../ui/sentence.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { UnprovenAddress } from './unproven-address.ts';

/**
 * Deletes the account after a warning. To confirm, clients enter their password or, if they have none, type a
 * given word.
 */
@Component({
  selector: 'vl-account-delete-sheet',
  imports: [Button, PasswordField, Sentence, Sheet, SheetTitle, TextInput, Tr, UnprovenAddress],
  templateUrl: './delete-sheet.html',
  styleUrl: './sheets.css',
  styles: `
    .vl-p-help + .vl-p-help {
      margin-top: 10px;
    }
    [vl-button='danger-outline'] {
      min-height: var(--vl-tall);
      font-size: var(--vl-size-lead);
    }
  `,
})
export class AccountDeleteSheet {
  readonly hasPassword = input.required<boolean>();
  /** Signs out and leaves the page once the account is deleted. */
  readonly leave = input.required<() => void>();
  readonly closed = output();

  private readonly life = inject(DestroyRef);
  private readonly api = inject(AccountApi);
  private readonly agenda = inject(AppointmentsApi);
  private readonly appointments = new ServerResource(() => this.agenda.appointments());
  /** Upcoming appointments, which remain valid when the account is deleted. */
  protected readonly dates = computed(() => {
    const { next, upcoming = [] } = this.appointments.value() ?? {};
    const coming = next ? [next, ...upcoming] : [];
    return joinWithAnd(
      coming.map(({ startsAt, artist }) => `${slotWhenText(startsAt)} (${artist.displayName})`),
    );
  });
  protected readonly sending = new Mutation();
  protected readonly step = signal<'warning' | 'confirmation' | 'done'>('warning');
  protected readonly password = signal('');
  protected readonly typed = signal('');
  protected readonly word = computed(localizedDeleteWord);
  protected readonly isReady = computed(() =>
    this.hasPassword() ? this.password() !== '' : deleteWordMatches(this.typed()),
  );

  protected type(word: string): void {
    this.typed.set(word);
    this.sending.clearError();
  }

  protected confirm(event: Event): void {
    event.preventDefault();
    if (!this.isReady()) return;
    const body = {
      confirm: DELETE_CONFIRM_WORD,
      ...(this.hasPassword() && { password: this.password() }),
    };
    this.sending.send(this.api.deleteAccount(body), {
      task: msg('eliminare l’account'),
      fallback: msg('L’account non si è cancellato. Controlla la connessione e riprova.'),
      stored: () => {
        // The sheet was closed before the response, so it can't show that the account is deleted.
        if (this.life.destroyed) this.leave()();
      },
      done: () => this.step.set('done'),
    });
  }

  protected close(): void {
    if (this.step() === 'done') this.leave()();
    else this.closed.emit();
  }
}
