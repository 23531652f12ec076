import { Component, computed, signal } from '@angular/core';
import { styleNamesOfRanks, type StyleRanks } from '../../domain/catalog/style-ranks.ts';
import { Card } from '../../ui/card.ts';
import { SectionTitle } from '../../ui/section-title.ts';
import { StyleCyclePicker } from '../../ui/style-cycle-picker.ts';

@Component({
  selector: 'vl-style-gallery',
  imports: [Card, SectionTitle, StyleCyclePicker],
  template: `
    <h2>vl-style-cycle-picker (a-modifica «Cosa tatui»)</h2>
    <vl-card>
      <vl-section-title level="h3">Cosa tatui</vl-section-title>
      <vl-style-cycle-picker [(ranks)]="ranks" />
    </vl-card>
    <p class="vl-footnote">{{ names() }}</p>
  `,
  styleUrl: './widget-gallery.css',
  styles: 'vl-style-cycle-picker { margin-top: 12px }',
})
export class StyleGallery {
  protected readonly ranks = signal<StyleRanks>({
    primary: ['blackwork', 'ornamentale'],
    secondary: ['dotwork'],
  });
  protected readonly names = computed(() => styleNamesOfRanks(this.ranks()).join(' · ') || '—');
}
