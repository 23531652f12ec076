/** Sheets for the account: payments, password, other devices and deletion. */
import { Component, computed, inject, input, signal } from '@angular/core';
import { MAX_PASSWORD_LENGTH, MIN_PASSWORD_LENGTH } from '../../../../../contract/limits.ts';
import { AccountApi } from '../../../core/api/account-api.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { DELETE_CONFIRM_WORD, deleteWordMatches, localizedDeleteWord } from '../../../domain/delete-word.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { PasswordField } from '../../../ui/password-field.ts';
import { SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { patch } from '../settings/intents.ts';
import { SettingsDesk } from '../settings/settings-desk.ts';
import { FeedRenewal } from './feed-renewal.ts';

@Component({
  selector: 'vl-settings-paypal',
  imports: [Button, Callout, SheetTitle, Tr],
  template: `
    <vl-sheet-title>{{ 'Account pagamenti' | tr }}</vl-sheet-title>
    <p class="vl-p-help">{{ 'Se lo scolleghi, le caparre tornano a segnarsi a mano.' | tr }}</p>
    <div class="vl-fields">
      @if (sending.error(); as text) {
        <vl-callout layout="bar" alert>{{ text }}</vl-callout>
      }
      <button type="button" vl-button="danger-outline" [disabled]="sending.busy()" (click)="unlinkPaypal()">
        {{ 'Scollega l’account' | tr }}
      </button>
    </div>
  `,
  styleUrl: './sheet-body.css',
})
export class PaypalSheet {
  private readonly api = inject(ArtistApi);
  private readonly desk = inject(SettingsDesk);
  protected readonly sending = new Mutation();

  protected unlinkPaypal(): void {
    const payments = patch('payments', { connected: false, viaVellora: false, onlinePayouts: false });
    this.sending.send(this.api.disconnectPaypal(), {
      task: msg('scollegare l’account pagamenti'),
      fallback: msg('Non ho scollegato l’account. Riprova.'),
      stored: () =>
        this.desk.markSaved((settings) => patch('account', { payoutConnected: false })(payments(settings))),
      done: () => this.desk.closeSheet(),
    });
  }
}

/**
 * Offers to replace the calendar feed's URL. Artists who sign out other devices may think that this also
 * blocks the feed.
 */
@Component({
  selector: 'vl-settings-feed-renewal-offer',
  imports: [FeedRenewal, Tr],
  template: `
    @if (!renewal.isRenewed()) {
      <p class="vl-p-help">
        {{
          'Il link del calendario resta valido: chi lo ha vede ancora i tuoi appuntamenti, con i nomi dei clienti.'
            | tr
        }}
      </p>
    }
    <vl-settings-feed-renewal #renewal>
      {{ 'Fatto: il link di prima non funziona più. Quello nuovo è in «Disponibilità».' | tr }}
    </vl-settings-feed-renewal>
  `,
  styles: ':host { margin-top: 24px }',
  host: { class: 'vl-fields' },
})
export class FeedRenewalOffer {}

@Component({
  selector: 'vl-settings-password',
  imports: [Button, Callout, FeedRenewalOffer, FieldLabel, PasswordField, SheetTitle, Tr],
  template: `
    <vl-sheet-title>{{ title() | tr }}</vl-sheet-title>
    <p class="vl-p-help">{{ 'Gli altri dispositivi escono; questo resta dentro.' | tr }}</p>
    <form class="vl-fields" novalidate (submit)="changePassword($event)">
      @if (hasPassword()) {
        <div>
          <label vl-field-label for="current-password">{{ 'Password attuale' | tr }}</label>
          <vl-password-field
            inputId="current-password"
            name="current-password"
            [placeholder]="'Password attuale' | tr"
            [(value)]="current"
          />
        </div>
      }
      <div>
        <label vl-field-label for="new-password">{{ 'Nuova password' | tr }}</label>
        <vl-password-field
          inputId="new-password"
          name="new-password"
          autocomplete="new-password"
          [placeholder]="'Almeno 8 caratteri' | tr"
          [(value)]="next"
        />
      </div>
      @if (sending.error(); as text) {
        <vl-callout layout="bar" alert>{{ text }}</vl-callout>
      }
      <button type="submit" vl-button="primary-md" block [disabled]="!passwordReady() || sending.busy()">
        {{
          sending.busy()
            ? ('Un attimo…' | tr)
            : hasPassword()
              ? ('Cambia password' | tr)
              : ('Imposta la password' | tr)
        }}
      </button>
    </form>
    <vl-settings-feed-renewal-offer />
  `,
  styleUrl: './sheet-body.css',
})
export class PasswordSheet {
  readonly hasPassword = input.required<boolean>();

  private readonly api = inject(AccountApi);
  private readonly desk = inject(SettingsDesk);
  protected readonly sending = new Mutation();
  protected readonly current = signal('');
  protected readonly next = signal('');
  protected readonly title = computed(() =>
    this.hasPassword() ? msg('Cambia password') : msg('Imposta una password'),
  );
  protected readonly passwordReady = computed(() => {
    const { length } = this.next();
    const isGood = length >= MIN_PASSWORD_LENGTH && length <= MAX_PASSWORD_LENGTH;
    return isGood && (!this.hasPassword() || this.current() !== '');
  });

  protected changePassword(event: Event): void {
    event.preventDefault();
    if (!this.passwordReady()) return;
    const body = {
      newPassword: this.next(),
      ...(this.hasPassword() && { currentPassword: this.current() }),
    };
    this.sending.send(this.api.changePassword(body), {
      task: msg('cambiare la password'),
      fallback: msg('Non ho cambiato la password. Riprova.'),
      stored: () => this.desk.markSaved(patch('account', { hasPassword: true })),
      done: () => this.desk.closeSheet(),
    });
  }
}

@Component({
  selector: 'vl-settings-other-devices',
  imports: [Button, Callout, FeedRenewalOffer, SheetTitle, Tr],
  template: `
    <vl-sheet-title>{{ 'Esci dagli altri dispositivi' | tr }}</vl-sheet-title>
    <p class="vl-p-help">
      {{ 'Chiude la sessione su ogni altro telefono e computer. Qui resti dentro.' | tr }}
    </p>
    <div class="vl-fields">
      @if (sending.error(); as text) {
        <vl-callout layout="bar" alert>{{ text }}</vl-callout>
      }
      <button type="button" vl-button="primary-md" block [disabled]="sending.busy()" (click)="logoutOthers()">
        {{ sending.busy() ? ('Un attimo…' | tr) : ('Esci dagli altri dispositivi' | tr) }}
      </button>
    </div>
    <vl-settings-feed-renewal-offer />
  `,
  styleUrl: './sheet-body.css',
})
export class OtherDevicesSheet {
  private readonly api = inject(AccountApi);
  private readonly desk = inject(SettingsDesk);
  protected readonly sending = new Mutation();

  protected logoutOthers(): void {
    this.sending.send(this.api.revokeOtherSessions(), {
      task: msg('disconnettere gli altri dispositivi'),
      fallback: msg('Non sono riuscito a chiudere le altre sessioni. Riprova.'),
      stored: () => this.desk.markSaved(),
      done: () => this.desk.closeSheet(),
    });
  }
}

@Component({
  selector: 'vl-settings-delete',
  imports: [Button, Callout, FieldLabel, PasswordField, SheetTitle, TextInput, Tr],
  template: `
    <vl-sheet-title>{{ 'Elimina account' | tr }}</vl-sheet-title>
    <p class="vl-p-help">
      {{
        'Spariscono il profilo, il portfolio, i flash, le richieste e gli appuntamenti. Non si torna indietro.'
          | tr
      }}
    </p>
    <p class="vl-p-help">
      {{
        'I clienti conservano quello che hai scritto loro. Chi può averti versato una caparra riceve un’email, e la risposta arriva al tuo indirizzo.'
          | tr
      }}
      {{ 'Chi hai segnato in calendario senza un’email va avvisato prima: nessun altro glielo dice.' | tr }}
    </p>
    <form class="vl-fields" novalidate (submit)="deleteAccount($event)">
      @if (hasPassword()) {
        <div>
          <label vl-field-label for="delete-password">{{ 'Password' | tr }}</label>
          <vl-password-field inputId="delete-password" name="current-password" [(value)]="password" />
        </div>
      }
      <div>
        <label vl-field-label for="delete-word">
          {{ 'Per confermare scrivi {word}' | tr: { word: deleteWord() } }}
        </label>
        <input
          #field
          vl-input
          id="delete-word"
          autocomplete="off"
          autocapitalize="characters"
          [value]="confirmWord()"
          (input)="confirmWord.set(field.value)"
        />
      </div>
      @if (sending.error(); as text) {
        <vl-callout layout="bar" alert>{{ text }}</vl-callout>
      }
      <button type="submit" vl-button="danger-outline" [disabled]="!deleteReady() || sending.busy()">
        {{ sending.busy() ? ('Un attimo…' | tr) : ('Elimina per sempre' | tr) }}
      </button>
    </form>
  `,
  styleUrl: './sheet-body.css',
})
export class DeleteSheet {
  readonly hasPassword = input.required<boolean>();

  private readonly api = inject(AccountApi);
  private readonly desk = inject(SettingsDesk);
  protected readonly sending = new Mutation();
  protected readonly password = signal('');
  protected readonly confirmWord = signal('');
  protected readonly deleteWord = computed(localizedDeleteWord);
  protected readonly deleteReady = computed(
    () => deleteWordMatches(this.confirmWord()) && (!this.hasPassword() || this.password() !== ''),
  );

  protected deleteAccount(event: Event): void {
    event.preventDefault();
    if (!this.deleteReady()) return;
    const password = this.hasPassword() ? { password: this.password() } : {};
    this.sending.send(this.api.deleteAccount({ confirm: DELETE_CONFIRM_WORD, ...password }), {
      task: msg('eliminare l’account'),
      fallback: msg('L’account non è stato eliminato. Riprova.'),
      stored: () => void this.desk.leave(),
    });
  }
}
