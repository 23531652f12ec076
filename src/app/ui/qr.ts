import { afterRenderEffect, Component, input, signal } from '@angular/core';
import { qrDataUrl } from './qr-data-url.ts';
import { Tr } from './tr.ts';

/** QR code of a text, generated in the browser. Shows a checkerboard until it is ready, or if it fails. */
@Component({
  selector: 'vl-qr',
  imports: [Tr],
  template: `
    @if (dataUrl(); as picture) {
      <img width="150" height="150" [attr.src]="picture" [attr.alt]="alt() ?? ('Codice QR' | tr)" />
    }
  `,
  styleUrl: './qr.css',
  host: { '[class.is-ready]': 'dataUrl()' },
})
export class Qr {
  readonly text = input.required<string>();
  readonly alt = input<string>();

  protected readonly dataUrl = signal<string | null>(null);

  constructor() {
    afterRenderEffect((onCleanup) => {
      const text = this.text();
      if (!text) return;
      let stale = false;
      onCleanup(() => (stale = true));
      const show = (image: string | null) => {
        if (!stale) this.dataUrl.set(image);
      };
      qrDataUrl(text).then(show, () => show(null));
    });
  }
}
