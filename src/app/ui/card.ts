import { Component, booleanAttribute, computed, input } from '@angular/core';

export type CardTone = 'surface' | 'outlined' | 'hot' | 'lime' | 'lime-strong' | 'violet' | 'select';
export type CardPad = '10' | '11' | '12x14' | '13x14' | '14' | '16' | '20';

const ROOMY_TONES: readonly CardTone[] = ['surface', 'outlined', 'hot'];

/** Surface for lists and summaries. As a button or a link, the whole card can be pressed. */
@Component({
  selector: 'vl-card, button[vl-card], a[vl-card]',
  template: '<ng-content />',
  styleUrl: './card.css',
  host: { class: 'vl-lit', '[class]': 'hostClass()' },
})
export class Card {
  readonly tone = input<CardTone>('surface');
  readonly pad = input<CardPad>();
  readonly radius = input<'10' | '14'>();
  readonly selected = input(false, { transform: booleanAttribute });
  readonly offEdge = input<'transparent' | 'soft'>('transparent');

  protected readonly hostClass = computed(() => {
    const tone = this.tone();
    return [
      `t-${tone}`,
      `p-${this.pad() ?? (ROOMY_TONES.includes(tone) ? '14' : '13x14')}`,
      this.radius() && `r-${this.radius()}`,
      this.selected() && 'is-on',
      tone === 'hot' && this.offEdge() === 'soft' && 'edge-soft',
    ]
      .filter(Boolean)
      .join(' ');
  });
}
