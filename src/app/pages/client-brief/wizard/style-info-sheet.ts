import { Component, computed, inject, input, output } from '@angular/core';
import { of, tap } from 'rxjs';
import type { StyleExamples } from '../../../../../contract/directory.ts';
import { CatalogApi } from '../../../core/api/catalog-api.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { Button } from '../../../ui/button.ts';
import { PhotoFrame } from '../../../ui/photo-frame.ts';
import { Photo } from '../../../ui/photo.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { styleInfoCard } from '../style-info.ts';

/** Explains one style, with photos by artists who work in it. */
@Component({
  selector: 'vl-style-info-sheet',
  imports: [Button, Photo, PhotoFrame, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      @let style = card();
      <vl-sheet-title>{{ style.name }}</vl-sheet-title>
      <p class="vl-p">{{ style.description }}</p>
      <div class="shots" [attr.aria-busy]="loading()">
        @for (shot of style.shots; track $index) {
          <div>
            <vl-photo-frame ratio="1">
              @if (!loading()) {
                <vl-photo
                  fallback="style"
                  sizes="300px"
                  [class.is-rose]="!shot.src"
                  [src]="shot.src"
                  [fallbackSeed]="style.slug"
                  [styles]="shot.styles"
                  [alt]="'Esempio di {style}' | tr: { style: style.name }"
                />
              }
            </vl-photo-frame>
            @if (shot.credit; as credit) {
              <button type="button" class="vl-touch" (click)="artist.emit(credit.slug)">
                {{ credit.name }}
              </button>
            }
          </div>
        }
      </div>
      @if (style.creditNote) {
        <p class="vl-footnote-l">{{ style.creditNote }}</p>
      }
      <button
        type="button"
        vl-button
        block
        [disabled]="style.cta.action === 'blocked'"
        (click)="apply.emit(style.slug)"
      >
        {{ style.cta.label }}
      </button>
    </vl-sheet>
  `,
  styles: `
    .shots {
      display: grid;
      grid-template-columns: repeat(3, minmax(0, 1fr));
      gap: 8px;
      margin-block: 16px 12px;
    }
    /* Stock images show the same rose, each closer than the last: first the motif, then how it is made. */
    .is-rose {
      transform-origin: 49% 38%;
    }
    :nth-child(2) > * > .is-rose {
      scale: 2;
    }
    :nth-child(3) > * > .is-rose {
      transform-origin: 88% 78%;
      scale: 2.6;
    }
    .shots button {
      min-height: 28px;
      color: var(--vl-lime);
      font-size: var(--vl-size-note);
      font-weight: 500;
      overflow-wrap: anywhere;
      text-align: start;
    }
    [vl-button] {
      margin-top: 16px;
    }
  `,
})
export class StyleInfoSheet {
  readonly slug = input.required<string>();
  readonly selected = input.required<readonly string[]>();
  /** Cache of the examples that have been loaded, by style. */
  readonly known = input.required<Map<string, StyleExamples>>();
  readonly closed = output();
  readonly apply = output<string>();
  readonly artist = output<string>();

  private readonly catalog = inject(CatalogApi);
  private readonly examples = new ServerResource(() => {
    const slug = this.slug();
    const known = this.known().get(slug);
    return known
      ? of(known)
      : this.catalog.styleExamples(slug).pipe(tap((examples) => this.known().set(slug, examples)));
  });
  protected readonly loading = computed(() => this.examples.state() === 'loading');
  protected readonly card = computed(() =>
    styleInfoCard(this.slug(), this.selected(), this.examples.value()),
  );
}
