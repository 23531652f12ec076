import { Component, computed, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { tap } from 'rxjs';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { ignoreNotFound } from '../../../core/server-state/ignore-not-found.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { renderIncrementally } from '../../../core/lists/incremental-rendering.ts';
import { DeferredMutation } from '../../../core/server-state/deferred-mutation.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { DEFAULT_TIME_ZONE } from '../../../domain/dates/day-keys.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Avatar } from '../../../ui/avatar.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { Chevron } from '../../../ui/chevron.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { RowCard } from '../../../ui/row-card.ts';
import { Tr } from '../../../ui/tr.ts';
import { UndoBar } from '../../../ui/undo-bar.ts';
import { waitlistName, waitlistRow } from './waitlist-row.ts';

/** The artist's waiting list: clients who want to be notified when a slot becomes free. */
@Component({
  selector: 'vl-page-artist-lista-attesa',
  imports: [
    Avatar,
    Button,
    Callout,
    Card,
    Chevron,
    EmptyState,
    ErrorState,
    LoadingRow,
    RouterLink,
    RowCard,
    Tr,
    UndoBar,
  ],
  templateUrl: './waiting.html',
  styleUrl: './waiting.css',
  host: { class: 'vl-page' },
})
export class ArtistWaitlistPage {
  private readonly api = inject(ArtistApi);
  private readonly auth = inject(AuthService);
  protected readonly back = inject(BackNavigationService);

  protected readonly list = new ServerResource(() => this.api.waitlist());
  private readonly profile = new ServerResource(() => this.api.profile());
  private readonly drawn = renderIncrementally(() =>
    (this.list.value() ?? []).filter(({ id }) => !this.removal.has(id)),
  );
  protected readonly rows = computed(() =>
    this.drawn().map((entry) => waitlistRow(entry, this.profile.value()?.timezone || DEFAULT_TIME_ZONE)),
  );

  protected readonly removal = new DeferredMutation();
  private readonly failure = signal<(() => string) | null>(null);
  protected readonly error = computed(() => this.failure()?.() ?? null);
  protected readonly slug = computed(() => this.auth.user()?.artistSlug);

  protected remove(id: string): void {
    const entry = this.list.value()?.find((one) => one.id === id);
    if (!entry) return;
    const name = waitlistName(entry);
    this.failure.set(null);
    this.removal.hold({
      id,
      label: translate('{name} non è più in lista', { name }),
      request: () =>
        this.api.removeWaitlistEntry(id).pipe(
          ignoreNotFound(),
          tap(() => this.list.update((entries) => entries.filter((other) => other.id !== id))),
        ),
      task: msg('togliere {name} dalla lista d’attesa'),
      fallback: msg('Non ho tolto {name} dalla lista: è ancora qui. Riprova.'),
      values: { name },
      failed: (reason) => this.failure.set(reason),
    });
    // Reload the list now, because that also renews the session. The removal may be sent while the page
    // closes, when there is no time to renew it.
    this.list.refresh();
  }
}
