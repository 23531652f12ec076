import { Component, computed, inject, input, model, output, signal } from '@angular/core';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { Sending } from '../../../core/sending.ts';
import { ALERT_FAILED_TEXT, NotifyAlerts, type NotifyTarget } from '../../../core/notify-alerts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { isValidEmail } from '../../../domain/typed-email.ts';
import { Field } from '../../../ui/field.ts';
import { Tr } from '../../../ui/tr.ts';
import { VisitorSheet } from '../../public-artist/visitor-sheet.ts';

/** Asks a visitor without an account where to write when an artist's books open. */
@Component({
  selector: 'vl-books-notify-sheet',
  imports: [Field, Tr, VisitorSheet],
  template: `
    <vl-visitor-sheet
      [heading]="'Avvisami quando apre i books' | tr"
      [lead]="lead()"
      [action]="sending.busy() ? ('Un attimo…' | tr) : ('Avvisami' | tr)"
      [problem]="sending.error()"
      [busy]="sending.busy()"
      [done]="done()"
      (send)="submit()"
      (closed)="closed.emit()"
    >
      <ng-template>
        <vl-field
          autocomplete="email"
          [label]="'Email' | tr"
          [invalid]="!!sending.error()"
          [value]="email()"
          (valueChange)="write($event)"
        />
      </ng-template>
    </vl-visitor-sheet>
  `,
})
export class BooksNotifySheet {
  readonly artist = input.required<NotifyTarget>();
  readonly email = model.required<string>();
  readonly closed = output();

  private readonly api = inject(DiscoverApi);
  private readonly alerts = inject(NotifyAlerts);

  protected readonly sending = new Sending();
  private readonly sentTo = signal<string | null>(null);
  protected readonly done = computed(() => {
    const email = this.sentTo();
    return email && translate('Fatto. Quando apre i books ti scrivo a {email}.', { email });
  });
  protected readonly lead = computed(() =>
    translate('Ti scrivo una volta sola, il giorno in cui {artist} riapre i books.', {
      artist: this.artist().name,
    }),
  );

  protected write(address: string): void {
    this.email.set(address);
    this.sending.forgive();
  }

  protected submit(): void {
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
      done: () => this.sentTo.set(email),
    });
  }
}
