import { Component, inject, output, signal } from '@angular/core';
import { defer } from 'rxjs';
import { AccountApi } from '../../../core/api/account-api.ts';
import { FileSaver } from '../../../core/native/save-file.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Sentence } from '../../../ui/sentence.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { UnprovenAddress } from './unproven-address.ts';

/** Exports all data stored about the client as a file. */
@Component({
  selector: 'vl-account-export-sheet',
  imports: [Button, Sentence, Sheet, SheetTitle, Tr, UnprovenAddress],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Esporta i miei dati' | tr }}</vl-sheet-title>
      <p class="vl-p-help">
        {{
          'Un file con il tuo account, i progetti con i messaggi e le proposte, gli avvisi e le liste d’attesa. Niente password.'
            | tr
        }}
      </p>
      <vl-unproven-address
        [text]="
          'Quello che hai inviato o chiesto senza account entra nel file solo dopo che hai aperto il link mandato a {email}.'
            | tr
        "
      />
      @if (done(); as file) {
        <p class="done" role="status">
          <vl-sentence [text]="'Fatto: il file {file} è pronto.' | tr" [value]="file" />
        </p>
      }
      <div class="fields">
        @if (sending.error(); as failure) {
          <p class="error" role="alert">{{ failure }}</p>
        }
        <button type="button" vl-button="primary-md" block [disabled]="sending.busy()" (click)="download()">
          {{
            sending.busy()
              ? ('Preparo il file…' | tr)
              : done()
                ? ('Scaricalo di nuovo' | tr)
                : ('Scarica il file' | tr)
          }}
        </button>
      </div>
    </vl-sheet>
  `,
  styleUrl: './sheets.css',
})
export class AccountExportSheet {
  readonly closed = output();

  private readonly api = inject(AccountApi);
  private readonly files = inject(FileSaver);
  protected readonly sending = new Mutation();
  /** Name of the file that was saved last. */
  protected readonly done = signal<string | null>(null);

  protected download(): void {
    this.sending.send(
      defer(() => this.files.save(this.api.dataExport)),
      {
        task: msg('preparare il file con i tuoi dati'),
        fallback: msg('Il file non è pronto. Controlla la connessione e riprova.'),
        done: (name) => {
          if (name) this.done.set(name);
          else this.sending.setError(msg('Il file è pronto ma non si è salvato. Riprova.'));
        },
      },
    );
  }
}
