import { Component, computed, inject } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { PublicApi } from '../../../core/api/public-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { restoreScroll } from '../../../core/lists/scroll-restoration.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { cityCoords } from '../../../domain/catalog/cities.ts';
import { firstWord } from '../../../domain/short-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Chevron } from '../../../ui/chevron.ts';
import { ChoiceCard } from '../../../ui/choice-card.ts';
import { DividedList, DividedRow } from '../../../ui/divided-row.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { initials } from '../../../ui/initials.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Photo } from '../../../ui/photo.ts';
import { RowCard } from '../../../ui/row-card.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { Tr } from '../../../ui/tr.ts';
import { BriefStore } from '../../client-brief/brief-store.ts';
import { OriginLine } from '../nearby/origin-line.ts';
import { OriginService } from '../origin.ts';
import { HUB_ENTRIES, HUB_EXPLORE } from './hub-links.ts';
import { nearbyCards } from './nearby-cards.ts';

/** Start page for clients: describe a project, look for a known artist, or browse the boards. */
@Component({
  selector: 'vl-page-client-cerca',
  imports: [
    BadgeLabel,
    Button,
    Chevron,
    ChoiceCard,
    DividedList,
    DividedRow,
    EmptyState,
    ErrorState,
    LoadingRow,
    OriginLine,
    Photo,
    RouterLink,
    RowCard,
    SectionTitle,
    Tr,
  ],
  templateUrl: './cerca.html',
  styleUrl: './cerca.css',
  host: { class: 'vl-page' },
})
export class CercaPage {
  private readonly auth = inject(AuthService);
  protected readonly back = inject(BackNavigationService);
  private readonly brief = inject(BriefStore);
  private readonly discover = inject(DiscoverApi);
  private readonly directory = inject(PublicApi);
  private readonly origin = inject(OriginService);
  private readonly router = inject(Router);

  protected readonly entries = HUB_ENTRIES;
  protected readonly explore = HUB_EXPLORE;
  protected readonly loginParams = { ritorno: '/app/cerca' };
  protected readonly city = this.origin.city;

  protected readonly greeting = computed(() => {
    const name = firstWord(this.auth.user()?.name);
    return name ? translate('Ciao {name}', { name }) : translate('Ciao');
  });
  protected readonly initials = computed(() => {
    const user = this.auth.user();
    return user && (initials(user.name || user.email) || '·');
  });
  protected readonly signedOut = computed(() => this.auth.state() === 'anonymous');

  /** If the request fails, the badge is left out. */
  private readonly walkIns = new ServerResource(() => this.discover.walkInCount(this.origin.query()));
  protected readonly walkInTodayText = computed(() => {
    const today = this.walkIns.value()?.today ?? 0;
    return today > 0 ? translate('{n} oggi', { n: today }) : '';
  });

  protected readonly nearby = new ServerResource(
    () => this.directory.nearbyArtists(cityCoords(this.origin.city()) ?? {}),
    msg('Non siamo riusciti a caricare i tatuatori vicini. Controlla la connessione e riprova.'),
  );
  protected readonly cards = computed(() => nearbyCards(this.nearby.value()?.items ?? []));

  constructor() {
    new InPageHistory();
    restoreScroll(this.cards);
  }

  protected goBrief(): void {
    void this.brief.start({ mode: 'discovery' });
    void this.router.navigate(['/app/progetti/brief']);
  }
}
