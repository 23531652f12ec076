import { Component, input } from '@angular/core';
import { Photo } from './photo.ts';
import type { StyleText } from './stock-pictures.ts';

/** The large photo at the top of an artist's page, cropped to an eight-pointed star. */
@Component({
  selector: 'vl-star-photo',
  imports: [Photo],
  template: `
    <vl-photo [src]="src()" [fallbackSeed]="name()" [styles]="styles()" [alt]="alt()" sizes="252px" eager />
  `,
  styleUrl: './star-photo.css',
})
export class StarPhoto {
  readonly src = input<string | null>();
  readonly name = input<string | null>();
  readonly styles = input<StyleText>('');
  readonly alt = input('');
}
