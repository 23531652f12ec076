import { Component, computed, model } from '@angular/core';
import { noStyleHits, styleFamilyGroups } from '../domain/catalog/style-choice.ts';
import {
  cycleStyleRank,
  EMPTY_STYLE_RANKS,
  styleRankOf,
  styleRanksHint,
  type StyleRanks,
} from '../domain/catalog/style-ranks.ts';
import { CycleChip } from './cycle-chip.ts';
import { EmptyState } from './empty-state.ts';
import { TextInput } from './text-input.ts';
import { Tr } from './tr.ts';
import { uniqueId } from './unique-id.ts';

/** Selects an artist's main and secondary styles. Each tap moves a style to its next rank. */
@Component({
  selector: 'vl-style-cycle-picker',
  imports: [CycleChip, EmptyState, TextInput, Tr],
  template: `
    <input
      #search
      vl-input
      type="search"
      enterkeyhint="search"
      autocomplete="off"
      [placeholder]="'Cerca uno stile' | tr"
      [attr.aria-label]="'Cerca uno stile' | tr"
      [attr.aria-describedby]="hintId"
      [value]="query()"
      (input)="query.set(search.value)"
    />
    <p class="vl-hint" aria-live="polite" [id]="hintId">{{ hint() }}</p>
    @for (family of families(); track family.id) {
      <div role="group" [attr.aria-labelledby]="familyId + '-' + family.id">
        <div class="name" [id]="familyId + '-' + family.id">{{ family.name }}</div>
        <div class="chips">
          @for (style of family.items; track style.slug) {
            <button vl-cycle-chip [rank]="rankOf(style.slug)" (click)="tap(style.slug)">
              {{ style.name }}
            </button>
          }
        </div>
      </div>
    }
    @if (isEmpty()) {
      <vl-empty-state variant="text" [text]="'Nessuno stile con questo nome.' | tr" />
    }
  `,
  styles: `
    @layer vl-widget {
      :host {
        display: block;
      }
      .vl-hint {
        margin-top: 10px;
      }
      .name {
        margin: 20px 0 10px;
        color: var(--vl-dim);
        font-size: var(--vl-size-note);
        font-weight: 600;
      }
      .chips {
        display: flex;
        flex-wrap: wrap;
        gap: 7px;
      }
    }
  `,
})
export class StyleCyclePicker {
  readonly ranks = model<StyleRanks>(EMPTY_STYLE_RANKS);
  readonly query = model('');

  protected readonly hintId = uniqueId('cycle-hint');
  protected readonly familyId = uniqueId('cycle-fam');
  protected readonly hint = computed(() => styleRanksHint(this.ranks()));
  protected readonly families = computed(() => styleFamilyGroups(this.query()));
  protected readonly isEmpty = computed(() => noStyleHits(this.query(), this.families()));

  protected rankOf(slug: string): number {
    return styleRankOf(this.ranks(), slug);
  }

  protected tap(slug: string): void {
    this.ranks.set(cycleStyleRank(this.ranks(), slug));
  }
}
