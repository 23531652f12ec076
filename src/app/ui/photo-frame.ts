import { Component, computed, input } from '@angular/core';
import { numberOr, optionalNumber } from './input-values.ts';

/** Crops an image to a fixed box. Other content can be placed on top of the image. */
@Component({
  selector: 'vl-photo-frame',
  template: `<ng-content />`,
  styleUrl: './photo-frame.css',
  host: {
    '[style.width.px]': 'w()',
    '[style.height.px]': 'height()',
    '[style.aspect-ratio]': 'ratio()',
    '[style.border-radius.px]': 'radius()',
    '[style.background]': 'bg()',
    '[class.has-width]': 'w() !== undefined',
  },
})
export class PhotoFrame {
  readonly w = input(undefined, { transform: optionalNumber });
  readonly h = input(undefined, { transform: optionalNumber });
  readonly ratio = input<string | number>();
  readonly radius = input(8, { transform: numberOr(8) });
  readonly bg = input('var(--vl-surface)');

  protected readonly height = computed(() => this.h() ?? (this.ratio() ? undefined : this.w()));
}
