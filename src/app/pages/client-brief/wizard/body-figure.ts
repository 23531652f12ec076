import { Component, computed, input } from '@angular/core';
import type { BodyViewId } from '../../../domain/body-regions.ts';
import { silhouetteBoxes } from '../body-map-view.ts';
import { STAGE, figureParts } from './figure.ts';

/** The drawn body, cut like an old print, before the smoke behind it. */
@Component({
  selector: 'vl-body-figure',
  template: `
    <div class="smoke">
      @for (box of smoke(); track $index) {
        <i
          [class.far]="box.far"
          [style.left.%]="box.x"
          [style.top.%]="box.y"
          [style.width.%]="box.w"
          [style.height.%]="box.h"
          [style.border-radius]="box.radius"
        ></i>
      }
    </div>
    <svg [attr.viewBox]="viewBox">
      @for (part of parts(); track $index) {
        <path class="outline" [attr.d]="part.outline" />
        <path class="shade" [attr.d]="part.shade" />
        <path class="lines" [attr.d]="part.lines" />
      }
    </svg>
  `,
  styleUrl: './body-figure.css',
  host: { 'aria-hidden': 'true' },
})
export class BodyFigure {
  readonly view = input.required<BodyViewId>();

  protected readonly viewBox = `0 0 ${STAGE.width} ${STAGE.height}`;
  protected readonly smoke = computed(() => silhouetteBoxes(this.view()));
  protected readonly parts = computed(() => figureParts(this.view()));
}
