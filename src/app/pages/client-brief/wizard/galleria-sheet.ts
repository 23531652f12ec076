import { Component, computed, input, output } from '@angular/core';
import { Card } from '../../../ui/card.ts';
import { PhotoFrame } from '../../../ui/photo-frame.ts';
import { Photo } from '../../../ui/photo.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { styleGallery } from '../style-info.ts';

/** Shows images of styles that are often confused. Tapping one opens its explanation. */
@Component({
  selector: 'vl-galleria-sheet',
  imports: [Card, Photo, PhotoFrame, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Riconosci lo stile' | tr }}</vl-sheet-title>
      <p class="vl-p-help">
        {{
          'Gli undici stili che si confondono più spesso. Tocca quello che somiglia a quello che hai in mente.'
            | tr
        }}
      </p>
      <div class="styles">
        @for (style of styles(); track style.slug) {
          <button
            type="button"
            vl-card
            tone="select"
            pad="10"
            [selected]="style.on"
            [attr.aria-pressed]="style.on"
            (click)="pick.emit(style.slug)"
          >
            <vl-photo-frame ratio="4 / 3">
              <vl-photo fallback="style" [fallbackSeed]="style.slug" [styles]="style.seed" sizes="220px" />
            </vl-photo-frame>
            <strong>{{ style.name }}</strong>
            <span class="vl-p-help">{{ style.short }}</span>
          </button>
        }
      </div>
    </vl-sheet>
  `,
  styles: `
    .styles {
      display: grid;
      grid-template-columns: repeat(2, minmax(0, 1fr));
      gap: 10px;
      margin-top: 16px;
    }
    .styles button {
      display: flex;
      flex-direction: column;
    }
    vl-photo-frame {
      width: 100%;
    }
    strong {
      margin-block: 9px 3px;
      font-size: var(--vl-size-row);
      font-weight: 600;
    }
    .vl-p-help {
      font-size: var(--vl-size-note);
      line-height: 1.4;
    }
    p.vl-p-help {
      font-size: var(--vl-size-help);
    }
  `,
})
export class GalleriaSheet {
  readonly selected = input.required<readonly string[]>();
  readonly closed = output();
  readonly pick = output<string>();

  protected readonly styles = computed(() => styleGallery(this.selected()));
}
