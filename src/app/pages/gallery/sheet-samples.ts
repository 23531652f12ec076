import { Component, signal } from '@angular/core';
import type { DirectoryCity } from '../../../../contract/directory.ts';
import type { CityChoice } from '../../domain/catalog/city-choice.ts';
import { Button } from '../../ui/button.ts';
import { CittaSheet } from '../../ui/citta-sheet.ts';
import { PhotoViewerSheet } from '../../ui/photo-viewer-sheet.ts';
import { StiliSheet } from '../../ui/stili-sheet.ts';
import { stockImageUrl } from '../../ui/stock-pictures.ts';

/** Samples of shared sheets: choosing a city or a style, and viewing photos. */
@Component({
  selector: 'ui-sheet-samples',
  imports: [Button, CittaSheet, PhotoViewerSheet, StiliSheet],
  template: `
    <div class="row">
      <button type="button" vl-button="secondary-m" (click)="open.set('citta')">{{ city().name }}</button>
      <button type="button" vl-button="secondary-m" (click)="open.set('stili')">Tutti gli stili</button>
      <button type="button" vl-button="secondary-m" (click)="open.set('foto')">Guarda le foto</button>
    </div>
    @if (open() === 'citta') {
      <vl-citta-sheet
        lead="Dalla più vicina."
        [cities]="cities"
        [selected]="city()"
        (pick)="pickCity($event)"
        (closed)="open.set(null)"
      />
    }
    @if (open() === 'stili') {
      <vl-stili-sheet
        [selected]="style()"
        (pick)="style.set($event); open.set(null)"
        (closed)="open.set(null)"
      />
    }
    @if (open() === 'foto') {
      <vl-photo-viewer-sheet [urls]="photos" (closed)="open.set(null)" />
    }
  `,
  styleUrl: './gallery.css',
})
export class SheetSamples {
  protected readonly open = signal<'citta' | 'stili' | 'foto' | null>(null);
  protected readonly cities: DirectoryCity[] = [
    { city: 'Bologna', slug: 'bologna', count: 12, km: 3 },
    { city: 'Modena', slug: 'modena', count: 4, km: 38 },
    { city: 'Parma', slug: 'parma', count: 0, km: 86 },
  ];
  protected readonly city = signal<CityChoice>({ name: 'Bologna', slug: 'bologna' });
  protected readonly style = signal('blackwork');
  protected readonly photos = [stockImageUrl('eye-rose-bw'), stockImageUrl('studio-vetrina')];

  protected pickCity({ city: name, slug }: DirectoryCity): void {
    this.city.set({ name, slug });
    this.open.set(null);
  }
}
