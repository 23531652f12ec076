import { Component, computed, inject } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { renderIncrementally } from '../../../core/lists/incremental-rendering.ts';
import { restoreScroll } from '../../../core/lists/scroll-restoration.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { ownProjectTokens } from '../own-project-tokens.ts';
import { wantedBriefParams } from '../../../domain/artists/wanted-cards.ts';
import { ArtistLineWidget } from '../../../ui/artist-line.ts';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Tr } from '../../../ui/tr.ts';
import { type WantedCard, wantedCard } from './wanted-cards.ts';

/**
 * Board of wanted posts: projects that artists would like to tattoo now. Each card is like a poster, with the
 * project as its headline.
 */
@Component({
  selector: 'vl-page-client-wanted',
  imports: [ArtistLineWidget, Button, Card, EmptyState, ErrorState, LoadingRow, RouterLink, Tr],
  template: `
    @switch (posts.state()) {
      @case ('loading') {
        <vl-loading-row [label]="'Carico i wanted' | tr" />
      }
      @case ('ready') {
        @if (cards().length) {
          <p class="vl-p-help">{{ 'Seleziona le proposte che ti interessano' | tr }}</p>
          <ul>
            @for (card of renderedCards(); track card.id) {
              <li>
                <vl-card>
                  <vl-artist-line
                    variant="wanted"
                    [artist]="card.artist"
                    [link]="card.link"
                    [queryParams]="back.from()"
                  />
                  <h2 class="vl-h2">{{ card.title }}</h2>
                  <p class="spec">{{ card.spec }}</p>
                  <button
                    type="button"
                    block
                    [vl-button]="card.cta.primary ? 'primary' : 'secondary'"
                    [attr.aria-label]="card.cta.label + ': ' + card.title"
                    (click)="pick(card)"
                  >
                    {{ card.cta.label }}
                  </button>
                </vl-card>
              </li>
            }
          </ul>
        } @else {
          <vl-empty-state
            drawing="/img/flash-raven-blackwork-320.webp"
            [heading]="'Nessun wanted, per ora' | tr"
            [text]="'Quando un tatuatore pubblica il progetto che vuole tatuare, lo trovi qui.' | tr"
          >
            <a empty-action vl-button block routerLink="/app/progetti/brief">
              {{ 'Descrivi il tuo progetto' | tr }}
            </a>
          </vl-empty-state>
        }
      }
      @default {
        <vl-error-state [heading]="'I wanted non si sono caricati' | tr" (retry)="posts.load()" />
      }
    }
  `,
  styleUrl: './wanted.css',
  host: { class: 'vl-page' },
})
export class WantedPage {
  private readonly api = inject(DiscoverApi);
  protected readonly back = inject(BackNavigationService);
  private readonly router = inject(Router);
  private readonly tokens = ownProjectTokens();

  protected readonly posts = new ServerResource(() => this.api.wanted({ tokens: this.tokens() }));
  protected readonly cards = computed(() => (this.posts.value() ?? []).map(wantedCard));
  protected readonly renderedCards = renderIncrementally(this.cards);

  constructor() {
    restoreScroll(this.renderedCards);
  }

  protected pick({ id, responded, projectToken }: WantedCard): void {
    const from = this.back.from();
    if (!responded) {
      void this.router.navigate(['/app/progetti/brief'], { queryParams: wantedBriefParams(id, from) });
    } else if (projectToken) {
      void this.router.navigate(['/app/progetti', projectToken], { queryParams: from });
    } else {
      void this.router.navigate(['/app/progetti']);
    }
  }
}
