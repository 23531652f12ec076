import { booleanAttribute, Component, computed, input, output } from '@angular/core';
import { numberOr } from './input-values.ts';
import { Photo, type PhotoFallback } from './photo.ts';
import { Tr } from './tr.ts';

export interface PhotoGridItem {
  readonly src: string | null;
  /** Determines the stock drawing of an item without an image. */
  readonly seed?: string;
  readonly alt?: string;
}

/** Images in equal columns. Projected content, such as an add tile, comes first. */
@Component({
  selector: 'vl-photo-grid',
  imports: [Photo, Tr],
  template: `
    <ng-content />
    @for (item of items(); track $index) {
      @if (interactive()) {
        <button
          type="button"
          class="tile"
          [style.border-radius.px]="radius()"
          [style.aspect-ratio]="ratio()"
          [attr.aria-label]="item.alt || ('Foto {n}' | tr: { n: $index + 1 })"
          (click)="open.emit($index)"
        >
          <!-- The button is already labelled. This text is for search engines. -->
          <vl-photo
            aria-hidden="true"
            [src]="item.src"
            [fallbackSeed]="item.seed"
            [fallback]="fallback()"
            [sizes]="sizes()"
            [alt]="item.alt ?? ''"
          />
        </button>
      } @else {
        <div class="tile" [style.border-radius.px]="radius()" [style.aspect-ratio]="ratio()">
          <vl-photo
            [src]="item.src"
            [fallbackSeed]="item.seed"
            [fallback]="fallback()"
            [sizes]="sizes()"
            [alt]="item.alt ?? ''"
          />
        </div>
      }
    }
  `,
  styleUrl: './photo-grid.css',
  host: {
    '[style.grid-template-columns]': '"repeat(" + cols() + ", minmax(0, 1fr))"',
    '[style.gap.px]': 'gap()',
  },
})
export class PhotoGrid {
  readonly items = input<readonly PhotoGridItem[]>([]);
  readonly cols = input(3, { transform: numberOr(3) });
  readonly gap = input(8, { transform: numberOr(8) });
  readonly radius = input(8, { transform: numberOr(8) });
  readonly ratio = input('1');
  readonly fallback = input<PhotoFallback>('banner');
  readonly interactive = input(false, { transform: booleanAttribute });

  /** Emits the index of the pressed tile. */
  readonly open = output<number>();

  /** On phones, this is slightly less than the real width, because the next larger file is three times the size. */
  protected readonly sizes = computed(() => {
    const [pixels, percent] = [560, 81].map((whole) => Math.round(whole / this.cols()));
    return `(min-width: 600px) ${pixels}px, ${percent}vw`;
  });
}
