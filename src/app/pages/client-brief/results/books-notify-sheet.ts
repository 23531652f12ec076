import { Component, computed, effect, inject, input, output, signal, untracked } from '@angular/core';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { Sending } from '../../../core/sending.ts';
import { ALERT_FAILED_TEXT, NotifyAlerts, type NotifyTarget } from '../../../core/notify-alerts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { isValidEmail } from '../../../domain/typed-email.ts';
import { Button } from '../../../ui/button.ts';
import { Field } from '../../../ui/field.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';

/** Asks a visitor without an account where to write when an artist's books open. */
@Component({
  selector: 'vl-books-notify-sheet',
  imports: [Button, Field, Sheet, SheetContent, SheetTitle, Tr],
  template: `
    <vl-sheet [open]="artist() !== null" (closed)="closed.emit()">
      <ng-template vlSheetContent>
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
      </ng-template>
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
  readonly artist = input<NotifyTarget | null>(null);
  /** An address that is known already. */
  readonly prefill = input<string | null>(null);
  readonly closed = output();

  private readonly api = inject(DiscoverApi);
  private readonly alerts = inject(NotifyAlerts);

  protected readonly email = signal('');
  protected readonly sending = new Sending();
  /** The address that will be written to. */
  protected readonly doneFor = signal<string | null>(null);
  protected readonly lead = computed(() =>
    translate('Ti scrivo una volta sola, il giorno in cui {artist} riapre i books.', {
      artist: this.artist()?.name ?? '',
    }),
  );

  constructor() {
    effect(() => {
      const prefill = this.prefill();
      if (this.artist()) untracked(() => this.begin(prefill));
    });
  }

  protected write(address: string): void {
    this.email.set(address);
    this.sending.forgive();
  }

  protected submit(event: Event): void {
    event.preventDefault();
    const artist = this.artist();
    if (!artist || this.sending.busy()) return;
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

  /** An address typed for one artist is still there for the next. */
  private begin(prefill: string | null): void {
    this.doneFor.set(null);
    this.sending.reset();
    if (!this.email() && prefill) this.email.set(prefill);
  }
}
