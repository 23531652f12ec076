import { Component, DOCUMENT, computed, inject, input, output, signal } from '@angular/core';
import { copyText } from '../../../core/device/copy-text.ts';
import { Button } from '../../../ui/button.ts';
import { Qr } from '../../../ui/qr.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { urlWithoutScheme } from '../profile-texts.ts';

/** Sheet with the URL of the public page, to copy or to scan as a QR code. */
@Component({
  selector: 'vl-profilo-condividi-sheet',
  imports: [Button, Qr, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Condividi il profilo' | tr }}</vl-sheet-title>
      <div class="code">
        <vl-qr [text]="url()" [alt]="'Codice QR di {host}' | tr: { host: host() }" />
        <p class="address">{{ host() }}</p>
        @if (hasFailed()) {
          <p class="vl-problem" role="alert">
            {{ 'Non riesco a copiare da qui: tieni premuto il link qui sopra e copialo a mano.' | tr }}
          </p>
        }
      </div>
      <button type="button" vl-button block (click)="copy()">{{ 'Copia il link' | tr }}</button>
    </vl-sheet>
  `,
  styles: `
    .code {
      display: grid;
      gap: 14px;
      justify-items: center;
      margin-block: 18px;
      text-align: center;
    }
    .address {
      color: var(--vl-lime);
      font-size: var(--vl-size-lead);
      overflow-wrap: anywhere;
      user-select: all;
    }
  `,
})
export class ProfiloCondividiSheet {
  readonly url = input.required<string>();
  readonly closed = output();

  private readonly document = inject(DOCUMENT);
  protected readonly host = computed(() => urlWithoutScheme(this.url()));
  protected readonly hasFailed = signal(false);

  protected async copy(): Promise<void> {
    if (await copyText(this.document, this.url())) this.closed.emit();
    else this.hasFailed.set(true);
  }
}
