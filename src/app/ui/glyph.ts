import { Component, computed, input } from '@angular/core';
import { GLYPH_SHAPES, type GlyphBlock } from './glyph-shapes.ts';

/** A small icon. Renders nothing if the name is unknown. */
@Component({
  selector: 'vl-glyph',
  template: `
    @for (part of parts(); track part) {
      <i
        [class]="part.open ? 'open-' + part.open : ''"
        [class.is-outlined]="part.outlined"
        [style.width.px]="part.width"
        [style.height.px]="part.height"
        [style.top.px]="part.top"
        [style.inset-inline-start.px]="part.start"
        [style.inset-inline-end.px]="part.end"
        [style.border-radius]="radius(part)"
        [style.transform-origin]="part.end === undefined ? '0 50%' : '100% 50%'"
        [style.rotate.deg]="part.turn"
      ></i>
    }
  `,
  styleUrl: './glyph.css',
  host: { 'aria-hidden': 'true' },
})
export class Glyph {
  readonly name = input.required<string>();

  protected readonly parts = computed(() =>
    Object.hasOwn(GLYPH_SHAPES, this.name()) ? GLYPH_SHAPES[this.name()] : [],
  );

  protected radius(part: GlyphBlock): string | undefined {
    return part.corners?.map((pixels) => `${pixels}px`).join(' ');
  }
}
