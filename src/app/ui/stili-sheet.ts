import { Component, computed, input, model, output } from '@angular/core';
import { noStyleHits, styleFamilyGroups } from '../domain/catalog/style-choice.ts';
import { Chip } from './chip.ts';
import { ChipStrip } from './chip-strip.ts';
import { EmptyState } from './empty-state.ts';
import { Sheet, SheetTitle } from './sheet.ts';
import { TextInput } from './text-input.ts';
import { Tr } from './tr.ts';
import { uniqueId } from './unique-id.ts';

/** Sheet for selecting one style from the full catalogue. The parent closes it. */
@Component({
  selector: 'vl-stili-sheet',
  imports: [Chip, ChipStrip, EmptyState, Sheet, SheetTitle, TextInput, Tr],
  template: `
    <vl-sheet steady (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Tutti gli stili' | tr }}</vl-sheet-title>
      <input
        #field
        vl-input
        type="search"
        enterkeyhint="search"
        autocomplete="off"
        [placeholder]="'Cerca uno stile' | tr"
        [attr.aria-label]="'Cerca uno stile' | tr"
        [value]="search()"
        (input)="search.set(field.value)"
      />
      @for (family of families(); track family.id) {
        <section role="group" [attr.aria-labelledby]="id + '-' + family.id">
          <div class="family" [id]="id + '-' + family.id">{{ family.name }}</div>
          <vl-chip-strip>
            @for (style of family.items; track style.slug) {
              <button
                type="button"
                vl-chip
                [selected]="style.slug === selected()"
                (click)="search.set(''); pick.emit(style.slug)"
              >
                {{ style.name }}
              </button>
            }
          </vl-chip-strip>
        </section>
      }
      @if (noHits()) {
        <vl-empty-state
          variant="text"
          [text]="'Nessuno stile con questo nome. Prova con una parola più corta.' | tr"
        />
      }
    </vl-sheet>
  `,
  styles: `
    @layer vl-widget {
      [vl-input] {
        margin-bottom: 18px;
      }
      section {
        margin-bottom: 20px;
      }
      .family {
        margin-bottom: 9px;
        color: var(--vl-dim);
        font-size: var(--vl-size-caps);
        font-weight: 600;
        letter-spacing: 0.1em;
        text-transform: uppercase;
      }
    }
  `,
})
export class StiliSheet {
  readonly selected = input<string | null>(null);
  /**
   * The parent keeps the search text, so that users who close the sheet without a selection find the same results
   * later.
   */
  readonly search = model('');

  /** Emits the slug of the selected style. */
  readonly pick = output<string>();
  readonly closed = output();

  protected readonly id = uniqueId('style-family');
  protected readonly families = computed(() => styleFamilyGroups(this.search()));
  protected readonly noHits = computed(() => noStyleHits(this.search(), this.families()));
}
