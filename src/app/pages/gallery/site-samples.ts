import { Component, signal } from '@angular/core';
import { Button } from '../../ui/button.ts';
import { type FaqItem, FaqList } from '../../ui/faq-list.ts';

/** Samples of the building blocks of the public website. Their styles are in `website/site.css`. */
@Component({
  selector: 'ui-site-samples',
  imports: [Button, FaqList],
  template: `
    <h3 class="poster">
      <span class="steps-back">Basta preventivi nei DM.</span> <span>Ricevi solo brief completi.</span>
    </h3>
    <p class="lede">Zona, misura, stile, budget e periodo: il cliente compila tutto prima di inviare.</p>
    <div class="beside">
      <div class="heading">
        <p class="vl-overline-sm">DOMANDE</p>
        <h3 class="vl-h1">Prima di iniziare</h3>
      </div>
      <vl-faq-list idPrefix="g-faq" [items]="questions" [(open)]="open" />
    </div>
    <div class="closing">
      <img alt="" loading="lazy" src="/img/flash-hand-with-eye-ornamental-320.webp" />
      <h3 class="vl-h1">Il tuo prossimo pezzo</h3>
      <div class="ways">
        <button type="button" vl-button>Descrivi il tuo progetto</button>
        <button type="button" vl-button="outline">Sfoglia i tatuatori</button>
      </div>
    </div>
  `,
  styleUrls: ['../website/site.css', './site-samples.css'],
})
export class SiteSamples {
  protected readonly open = signal<FaqItem['id'] | null>('costo');
  protected readonly questions: readonly FaqItem[] = [
    { id: 'costo', q: 'Quanto costa?', a: 'Per chi si tatua è gratis.' },
    { id: 'account', q: 'Serve un account?', a: 'No: per inviare il brief bastano nome ed email.' },
  ];
}
