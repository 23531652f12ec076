import { Component, signal } from '@angular/core';
import { BriefpienoSheet } from '../../ui/briefpieno-sheet.ts';
import { Button } from '../../ui/button.ts';
import type { KeyValueRow } from '../../ui/key-values.ts';

@Component({
  selector: 'vl-brief-gallery',
  imports: [BriefpienoSheet, Button],
  template: `
    <h2>Sheet briefpieno</h2>
    <button type="button" vl-button="link" h="40" (click)="open.set(true)">Vedi brief completo</button>
    @if (open()) {
      <vl-briefpieno-sheet [rows]="rows" (closed)="open.set(false)" />
    }
  `,
  styleUrl: './widget-gallery.css',
})
export class BriefGallery {
  protected readonly open = signal(false);
  protected readonly rows: KeyValueRow[] = [
    { key: 'ZONA', value: 'Schiena alta · 30 cm' },
    { key: 'STILE', value: 'Blackwork · Ornamentale' },
    { key: 'ATMOSFERA', value: 'Dark · Medievale' },
    { key: 'BUDGET', value: '600 – 1200 €' },
    { key: 'QUANDO', value: 'Entro 3 mesi' },
    { key: 'DISTANZA', value: 'Fino a 150 km' },
    { key: 'REFERENCE', value: '3 immagini' },
    { key: 'NOTE', value: 'Continua il pezzo che ho già sulla spalla. Niente colore.' },
    { key: 'COPERTURA', value: 'Nessun cover-up' },
  ];
}
