import { Component, computed, effect, inject, input, output, signal, untracked } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { errorText } from '../../../core/http.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Field } from '../../../ui/field.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { isEmailLike } from '../brief-contact.ts';

export interface NotifyTarget {
  /** The artist's. */
  readonly id: string;
  readonly name: string;
}

export const ALERT_FAILED_TEXT = msg('L’avviso non è partito. Controlla la connessione e riprova.');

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
              [error]="error()"
              [value]="email()"
              (valueChange)="write($event)"
            />
            <button vl-button block type="submit" [disabled]="sending()" [attr.aria-busy]="sending() || null">
              {{ sending() ? ('Un attimo…' | tr) : ('Avvisami' | tr) }}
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
  /** The id of the artist for whom there is now an alert. */
  readonly created = output<string>();
  readonly closed = output();

  private readonly api = inject(DiscoverApi);

  protected readonly email = signal('');
  protected readonly error = signal('');
  protected readonly sending = signal(false);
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
    this.error.set('');
  }

  protected async submit(event: Event): Promise<void> {
    event.preventDefault();
    const artist = this.artist();
    if (!artist || this.sending()) return;
    const email = this.email().trim();
    if (!isEmailLike(email)) {
      this.error.set(translate('Controlla l’indirizzo: manca qualcosa.'));
      return;
    }
    this.sending.set(true);
    const isShown = () => this.artist()?.id === artist.id;
    try {
      await firstValueFrom(this.api.notifyWhenBooksOpen(artist.id, email));
      this.created.emit(artist.id);
      if (isShown()) this.doneFor.set(email);
    } catch (error) {
      if (isShown()) this.error.set(errorText(error, translate(ALERT_FAILED_TEXT)));
    } finally {
      if (isShown()) this.sending.set(false);
    }
  }

  /** An address typed for one artist is still there for the next. */
  private begin(prefill: string | null): void {
    this.doneFor.set(null);
    this.error.set('');
    this.sending.set(false);
    if (!this.email() && prefill) this.email.set(prefill);
  }
}
