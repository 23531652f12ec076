import { Component, computed, inject, input, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { switchMap } from 'rxjs';
import type { Studio } from '../../../../../contract/studios.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { ignoreNotFound } from '../../../core/server-state/ignore-not-found.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { WEB_ORIGIN } from '../../../core/device/platform.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import {
  consentsSummary,
  guestsSummary,
  publicStudioLinkText,
  stationsSummary,
  teamSummary,
} from '../../../domain/studios/studio-texts.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { RowCard } from '../../../ui/row-card.ts';
import { Tr } from '../../../ui/tr.ts';
import { StudioLoadError } from '../load-error.ts';
import { studioPageContext } from '../page-context.ts';
import type { StudioDestinations } from '../studio-store.ts';
import { MemberRemoveSheet } from '../team/remove-sheet.ts';

/** The pages of the studio that the member may open, and links to leave the team, switch studios or sign out. */
@Component({
  selector: 'vl-page-studio-hub',
  imports: [EmptyState, LoadingRow, MemberRemoveSheet, RouterLink, RowCard, StudioLoadError, Tr],
  templateUrl: './hub.html',
  styleUrl: './hub.css',
  host: { class: 'vl-page' },
})
export class StudioHubPage {
  readonly id = input.required<string>();

  private readonly api = inject(StudiosApi);
  private readonly auth = inject(AuthService);
  private readonly back = inject(BackNavigationService);
  protected readonly context = studioPageContext(this.id, { refresh: true });

  protected readonly areas = computed(() => {
    const studio = this.context.studio();
    return studio && areasOf(studio, this.context.store.destinations());
  });
  protected readonly isArtist = this.auth.isArtist;
  protected readonly email = computed(() => this.auth.user()?.email);
  protected readonly leaving = signal(false);

  protected readonly isLeavingTeam = signal(false);
  protected readonly removal = new Mutation(this.isLeavingTeam);

  constructor() {
    new InPageHistory();
  }

  protected openLeave(): void {
    this.removal.clearError();
    this.isLeavingTeam.set(true);
  }

  protected leaveTeam({ id, memberId }: Studio): void {
    const left = this.api.removeMember(id, memberId, {}).pipe(
      ignoreNotFound(),
      switchMap(() => this.context.store.reloadMemberships()),
    );
    this.removal.send(left, {
      task: msg('farti uscire dallo studio'),
      fallback: msg('Non siamo riusciti a farti uscire. Controlla la connessione e riprova.'),
      done: () => void this.back.jump('/studio', { replaceUrl: true }),
    });
  }

  protected async logout(): Promise<void> {
    if (this.leaving()) return;
    this.leaving.set(true);
    try {
      await this.auth.logout();
      await this.back.jump('/', { replaceUrl: true });
    } finally {
      this.leaving.set(false);
    }
  }
}

/** The pages that the member may open. */
function areasOf({ id, slug, counts, preferences }: Studio, may: StudioDestinations) {
  const areas = [
    {
      page: 'banco',
      may: may.banco,
      name: translate('Walk-in al bancone'),
      text: translate('Chi è libero adesso, e per quanto'),
      picture: 'flash-hourglass-dotwork-320',
    },
    {
      page: 'consensi',
      may: may.consents,
      name: translate('Consensi'),
      text: consentsSummary(counts),
      picture: 'flash-hand-with-eye-ornamental-320',
    },
    {
      page: 'team',
      may: may.team,
      name: translate('Team'),
      text: teamSummary(counts),
      picture: 'flash-crown-of-thorns-ornamental-320',
    },
    {
      page: 'postazioni',
      may: may.stations,
      name: translate('Postazioni'),
      text: stationsSummary(counts.stations, preferences.stationsEnabled),
      picture: 'studio-tavolo-160',
    },
    {
      page: 'guest',
      may: may.guests,
      name: translate('Guest'),
      text: guestsSummary(counts),
      picture: 'flash-compass-ornamental-320',
    },
    {
      page: 'profilo',
      may: may.profile,
      name: translate('Profilo pubblico'),
      text: publicStudioLinkText(WEB_ORIGIN, slug),
      picture: 'studio-vetrina-160',
    },
    {
      page: 'impostazioni',
      may: may.settings,
      name: translate('Impostazioni'),
      text: translate('Richieste, calendario, conflitti'),
      picture: 'flash-sun-face-ornamental-320',
    },
  ];
  return areas
    .filter((area) => area.may)
    .map((area) => ({ ...area, link: ['/studio', id, area.page], picture: `/img/${area.picture}.webp` }));
}
