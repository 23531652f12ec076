import { Component, computed, inject, input, model, output, signal } from '@angular/core';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { Sending } from '../../../core/sending.ts';
import { ALERT_FAILED_TEXT, NotifyAlerts, type NotifyTarget } from '../../../core/notify-alerts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { isValidEmail } from '../../../domain/typed-email.ts';
import { Button } from '../../../ui/button.ts';
import { Field } from '../../../ui/field.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';

/** Asks a visitor without an account where to write when an artist's books open. */
@Component({
  selector: 'vl-books-notify-sheet',
  imports: [Button, Field, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Avvisami quando apre i books' | tr }}</vl-sheet-title>
      <p class="vl-p-help">{{ lead() }}</p>
      @if (doneFor(); as email) {
        <p class="vl-note-lime done" role="status">
          {{ 'Fatto. Quando apre i books ti scrivo a {email}.' | tr: { email } }}
        </p>
      } @else {
        <form novalidate (submit)="submit($event)">
          <vl-field
            autocomplete="email"
            [label]="'Email' | tr"
            [error]="sending.error() ?? ''"
            [value]="email()"
            (valueChange)="write($event)"
          />
          <button
            vl-button
            block
            type="submit"
            [disabled]="sending.busy()"
            [attr.aria-busy]="sending.busy() || null"
          >
            {{ sending.busy() ? ('Un attimo…' | tr) : ('Avvisami' | tr) }}
          </button>
        </form>
      }
    </vl-sheet>
  `,
  styles: `
    form {
      display: flex;
      flex-direction: column;
      gap: 10px;
      margin-top: 16px;
    }
    .done {
      margin-block: 18px 8px;
      overflow-wrap: anywhere;
    }
  `,
})
export class BooksNotifySheet {
  readonly artist = input.required<NotifyTarget>();
  readonly email = model.required<string>();
  readonly closed = output();

  private readonly api = inject(DiscoverApi);
  private readonly alerts = inject(NotifyAlerts);

  protected readonly sending = new Sending();
  /** The address that will be written to. */
  protected readonly doneFor = signal<string | null>(null);
  protected readonly lead = computed(() =>
    translate('Ti scrivo una volta sola, il giorno in cui {artist} riapre i books.', {
      artist: this.artist().name,
    }),
  );

  protected write(address: string): void {
    this.email.set(address);
    this.sending.forgive();
  }

  protected submit(event: Event): void {
    event.preventDefault();
    if (this.sending.busy()) return;
    const artist = this.artist();
    const email = this.email().trim();
    if (!isValidEmail(email)) {
      this.sending.refuse(msg('Controlla l’indirizzo: manca qualcosa.'));
      return;
    }
    this.sending.send(this.api.notifyWhenBooksOpen(artist.id, email), {
      fallback: ALERT_FAILED_TEXT,
      stored: () => this.alerts.mark(artist.id),
      done: () => this.doneFor.set(email),
    });
  }
}
