import { Component, computed, input } from '@angular/core';
import type { BodyViewId } from '../../../domain/catalog/body-regions.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import { type RegionHotspot, silhouetteBoxes } from '../body-map-view.ts';
import { STAGE, figureParts } from './body-drawing.ts';

/** The drawn body in the style of an old engraving, with smoke behind it. */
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
        <g [id]="inkId + $index">
          <path class="shade" [attr.d]="part.shade" />
          <path class="lines" [attr.d]="part.lines" />
        </g>
        @if (part.isHalf) {
          <use [attr.href]="'#' + inkId + $index" [attr.transform]="mirrored" />
        }
      }
      <clipPath [id]="skinId">
        @for (part of parts(); track $index) {
          <path [attr.d]="part.outline" />
        }
      </clipPath>
      @for (layer of ['inked', 'lit']; track layer) {
        <g [class]="layer" [attr.clip-path]="'url(#' + skinId + ')'">
          @for (hit of lit(); track hit.id) {
            <rect
              [class]="hit.mark"
              [attr.x]="hit.x + '%'"
              [attr.y]="hit.y + '%'"
              [attr.width]="hit.w + '%'"
              [attr.height]="hit.h + '%'"
            />
          }
        </g>
      }
    </svg>
  `,
  styleUrl: './body-figure.css',
  host: { 'aria-hidden': 'true' },
})
export class BodyFigure {
  readonly view = input.required<BodyViewId>();
  readonly hits = input.required<readonly RegionHotspot[]>();

  protected readonly viewBox = `0 0 ${STAGE.width} ${STAGE.height}`;
  protected readonly mirrored = `translate(${STAGE.width}) scale(-1 1)`;
  protected readonly smoke = computed(() => silhouetteBoxes(this.view()));
  protected readonly parts = computed(() => figureParts(this.view()));
  /** The parts that are chosen or open. Their colour is clipped to the outline of the body. */
  protected readonly lit = computed(() => this.hits().filter(({ mark }) => mark !== 'none'));
  protected readonly skinId = uniqueId('skin');
  protected readonly inkId = uniqueId('ink');
}
