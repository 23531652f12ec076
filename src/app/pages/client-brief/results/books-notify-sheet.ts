import { Component, computed, inject, input, model, output } from '@angular/core';
import { tap } from 'rxjs';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { translate } from '../../../domain/translate.ts';
import { Tr } from '../../../ui/tr.ts';
import { AlertAddressSheet } from '../../public-artist/alert-address-sheet.ts';
import { NotifyAlerts, type NotifyTarget } from '../../public-artist/notify-alerts.ts';

/** Asks a visitor without an account for an email address, to notify them when an artist's books open. */
@Component({
  selector: 'vl-books-notify-sheet',
  imports: [AlertAddressSheet, Tr],
  template: `
    <vl-alert-address-sheet
      [heading]="'Avvisami quando apre i books' | tr"
      [lead]="lead()"
      [(email)]="email"
      [request]="request"
      [doneText]="doneText"
      (closed)="closed.emit()"
    />
  `,
})
export class BooksNotifySheet {
  readonly artist = input.required<NotifyTarget>();
  readonly email = model.required<string>();
  readonly closed = output();

  private readonly api = inject(DiscoverApi);
  private readonly alerts = inject(NotifyAlerts);

  protected readonly lead = computed(() =>
    translate('Ti scrivo una volta sola, il giorno in cui {artist} riapre i books.', {
      artist: this.artist().name,
    }),
  );
  protected readonly request = (email: string) => {
    const { id } = this.artist();
    return this.api.notifyWhenBooksOpen(id, email).pipe(tap(() => this.alerts.mark(id)));
  };
  protected readonly doneText = (email: string) =>
    translate('Fatto. Quando apre i books ti scrivo a {email}.', { email });
}
