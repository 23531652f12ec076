import { Component, computed, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { type Observable, catchError, forkJoin, map, of } from 'rxjs';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { BackNavigationService, JUMP_NAVIGATION } from '../../../core/navigation/back-navigation.ts';
import { ResponseCache } from '../../../core/server-state/response-cache.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { artistPreviewProfile } from '../../../domain/artists/profile-preview.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { IconButton } from '../../../ui/icon-button.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { ProfilePreviewCard } from '../../../ui/profile-preview-card.ts';
import { Tr } from '../../../ui/tr.ts';
import { wantedPhase } from '../wanted/wanted-phase.ts';
import { type ProfileOverviewCounts, profileOverviewRows } from './overview-rows.ts';
import { ProfiloCondividiSheet } from './share-sheet.ts';

const UNKNOWN: ProfileOverviewCounts = { wanted: null, waitlist: null };

/**
 * Emits the length of a list, or null if it can't be loaded, so that the other rows still get their numbers.
 */
const countOf = (list: Observable<readonly unknown[]>): Observable<number | null> =>
  list.pipe(
    map(({ length }) => length),
    catchError(() => of(null)),
  );

/** Overview of the artist's public profile, with links to its parts. */
@Component({
  selector: 'vl-page-artist-profilo',
  imports: [
    Button,
    Callout,
    ErrorState,
    IconButton,
    ListGroup,
    ListRow,
    LoadingRow,
    ProfilePreviewCard,
    ProfiloCondividiSheet,
    RouterLink,
    Tr,
  ],
  templateUrl: './overview.html',
  styleUrl: './overview.css',
  host: { class: 'vl-page' },
})
export class ArtistProfilePage {
  private readonly api = inject(ArtistApi);
  protected readonly back = inject(BackNavigationService);

  protected readonly profile = new ServerResource(
    () => this.api.profile(),
    msg('Controlla la connessione e riprova.'),
    inject(ResponseCache).of('profile'),
  );
  /** Loads both counts together, so that the rows update only once. */
  private readonly counts = new ServerResource(
    () =>
      forkJoin({
        wanted: countOf(
          this.api.myWanted().pipe(map((posts) => posts.filter((post) => wantedPhase(post) === 'open'))),
        ),
        waitlist: countOf(this.api.waitlist()),
      }),
    msg('Controlla la connessione e riprova.'),
    inject(ResponseCache).of('profile-counts'),
  );

  protected readonly preview = computed(() => {
    const profile = this.profile.value();
    return profile && artistPreviewProfile({ ...profile, displayName: profile.displayName ?? '' });
  });
  protected readonly rows = computed(() => {
    const profile = this.profile.value();
    return profile ? profileOverviewRows(profile, this.counts.value() ?? UNKNOWN) : [];
  });

  protected readonly publishing = new Mutation();
  protected readonly shareOpen = signal(false);
  protected readonly jump = JUMP_NAVIGATION;

  constructor() {
    new InPageHistory();
  }

  protected publish(): void {
    this.publishing.send(this.api.updateProfile({ published: true }), {
      task: msg('pubblicare il tuo profilo'),
      fallback: msg('Il profilo non è stato pubblicato. Riprova.'),
      done: (profile) => this.profile.set(profile),
    });
  }
}
