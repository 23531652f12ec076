import { Component, input } from '@angular/core';
import { RouterLink } from '@angular/router';
import { Button } from '../../ui/button.ts';
import { Tr } from '../../ui/tr.ts';

/** Message for a record that doesn't exist, with links to two other pages. */
@Component({
  selector: 'vl-not-found-box',
  imports: [Button, RouterLink, Tr],
  template: `
    <img class="mark" src="/brand/vellora-mark-skull.png" alt="" />
    <p class="vl-overline">{{ 'ERRORE 404' | tr }}</p>
    <h1 class="vl-h-hero">{{ heading() }}</h1>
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
      padding: 8px var(--vl-gutter) 64px;
      text-align: center;
    }
    /* The logo's mark in the centre of a drawn compass, whose black background blends into the page. */
    .mark {
      width: 280px;
      height: 280px;
      margin-bottom: 8px;
      padding: 106px;
      object-fit: contain;
      background:
        radial-gradient(circle, var(--vl-ground) 22%, transparent 24%),
        url('/img/flash-compass-ornamental.webp') center / 100%;
      mix-blend-mode: lighten;
    }
    h1 {
      margin-block: 12px;
    }
    .vl-p {
      max-width: 400px;
    }
    .ways {
      display: grid;
      gap: 6px;
      width: 100%;
      max-width: 360px;
      margin-top: 28px;
    }
    @media (min-width: 1024px) {
      :host {
        padding-block: 24px 96px;
      }
      .mark {
        width: 336px;
        height: 336px;
        padding: 127px;
      }
    }
  `,
})
export class NotFoundBox {
  readonly heading = input.required<string>();
  readonly text = input.required<string>();
}
