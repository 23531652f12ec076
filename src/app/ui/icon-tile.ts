import { Component, input } from '@angular/core';
import { Glyph } from './glyph.ts';

@Component({
  selector: 'vl-icon-tile',
  imports: [Glyph],
  template: `<vl-glyph [name]="name()" />`,
  styleUrl: './icon-tile.css',
  host: { 'aria-hidden': 'true' },
})
export class IconTile {
  readonly name = input.required<string>();
}
