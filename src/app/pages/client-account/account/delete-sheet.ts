import {
  Component,
  booleanAttribute,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';
import { AccountApi } from '../../../core/api/account-api.ts';
import { Sending } from '../../../core/sending.ts';
import { DELETE_CONFIRM_WORD, deleteWordMatches, localizedDeleteWord } from '../../../domain/delete-word.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { PasswordField } from '../../../ui/password-field.ts';
import { Sentence } from '../../../ui/sentence.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';

/** Deletes the account, after a warning and a password or a word that nobody types by accident. */
@Component({
  selector: 'vl-account-delete-sheet',
  imports: [Button, PasswordField, Sentence, Sheet, SheetContent, SheetTitle, TextInput, Tr],
  templateUrl: './delete-sheet.html',
  styleUrl: './sheets.css',
  styles: `
    [vl-button='danger-outline'] {
      min-height: var(--vl-tall);
      font-size: var(--vl-size-lead);
    }
  `,
})
export class AccountDeleteSheet {
  readonly open = input(false, { transform: booleanAttribute });
  readonly hasPassword = input(true);
  /** The account is gone, and whoever had it leaves the sheet. */
  readonly deleted = output();
  readonly closed = output();

  private readonly api = inject(AccountApi);
  protected readonly sending = new Sending();
  protected readonly step = signal<'warning' | 'confirmation' | 'done'>('warning');
  protected readonly password = signal('');
  protected readonly typed = signal('');
  protected readonly word = computed(localizedDeleteWord);
  protected readonly isReady = computed(() =>
    this.hasPassword() ? this.password() !== '' : deleteWordMatches(this.typed()),
  );

  constructor() {
    effect(() => {
      if (this.open()) untracked(() => this.startAfresh());
    });
  }

  protected type(word: string): void {
    this.typed.set(word);
    this.sending.forgive();
  }

  protected confirm(event: Event): void {
    event.preventDefault();
    if (!this.isReady()) return;
    const body = {
      confirm: DELETE_CONFIRM_WORD,
      ...(this.hasPassword() && { password: this.password() }),
    };
    this.sending.send(this.api.deleteAccount(body), {
      fallback: msg('L’account non si è cancellato. Controlla la connessione e riprova.'),
      // Behind a closed sheet nobody would read that the account is gone.
      done: () => (this.open() ? this.step.set('done') : this.deleted.emit()),
    });
  }

  protected close(): void {
    if (this.step() === 'done') this.deleted.emit();
    else this.closed.emit();
  }

  private startAfresh(): void {
    this.step.set('warning');
    this.password.set('');
    this.typed.set('');
    this.sending.forgive();
  }
}
