import { Component, input } from '@angular/core';
import { RouterLink } from '@angular/router';
import { Button } from '../../ui/button.ts';
import { SectionTitle } from '../../ui/section-title.ts';
import { Tr } from '../../ui/tr.ts';

/** What a page says when its record doesn't exist, with two ways on. */
@Component({
  selector: 'vl-not-found-box',
  imports: [Button, RouterLink, SectionTitle, Tr],
  template: `
    <vl-section-title size="hero" />
    <p class="vl-overline">{{ 'ERRORE 404' | tr }}</p>
    <h1 class="vl-h1">{{ heading() }}</h1>
    <p class="vl-p">{{ text() }}</p>
    <div class="ways">
      <a vl-button block routerLink="/artisti">{{ 'Sfoglia i tatuatori' | tr }}</a>
      <a vl-button="text" block routerLink="/">{{ 'Torna alla home' | tr }}</a>
    </div>
  `,
  styles: `
    :host {
      display: grid;
      justify-items: center;
      gap: 14px;
      padding: 48px var(--vl-gutter);
      text-align: center;
    }
    .ways {
      display: grid;
      gap: 6px;
      width: 100%;
      max-width: 360px;
      margin-top: 14px;
    }
  `,
})
export class NotFoundBox {
  readonly heading = input.required<string>();
  readonly text = input.required<string>();
}
