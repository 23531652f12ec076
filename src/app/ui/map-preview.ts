import { Component, input } from '@angular/core';
import { Tr } from './tr.ts';

/** Tile for opening a map search. The parent wraps it in a link. */
@Component({
  selector: 'vl-map-preview',
  imports: [Tr],
  template: `
    @if (src(); as picture) {
      <img loading="lazy" decoding="async" [attr.src]="picture" [attr.alt]="alt()" />
    } @else {
      <span aria-hidden="true">{{ '[ MAPPA ]' | tr }}</span>
    }
  `,
  styleUrl: './map-preview.css',
  host: { '[class.is-ph]': '!src()' },
})
export class MapPreview {
  readonly src = input<string | null>();
  readonly alt = input('');
}
