import { Component, computed, inject, input, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { map } from 'rxjs';
import type { WalkIn } from '../../../../../contract/discovery.ts';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { restoreScroll } from '../../../core/lists/scroll-restoration.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { StorageService } from '../../../core/device/storage.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { ArtistLineWidget } from '../../../ui/artist-line.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Card } from '../../../ui/card.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Tr } from '../../../ui/tr.ts';
import { OriginService } from '../origin.ts';
import { requestedSlotIds } from './requested-slots.ts';
import { claimDraftFor } from './claim-form.ts';
import { OriginLine } from './origin-line.ts';
import { WalkinPrendoSheet } from './prendo-sheet.ts';
import { walkInCard } from './walk-in-texts.ts';

const WALKIN_DAYS = 7;

/** Walk-in board: open slots near the client in the next few days. */
@Component({
  selector: 'vl-page-client-walkin',
  imports: [
    ArtistLineWidget,
    BadgeLabel,
    Button,
    Callout,
    Card,
    EmptyState,
    ErrorState,
    LoadingRow,
    OriginLine,
    RouterLink,
    Tr,
    WalkinPrendoSheet,
  ],
  templateUrl: './walk-in.html',
  styleUrl: './walk-in.css',
  host: { class: 'vl-page' },
})
export class WalkinPage {
  /**
   * Query parameter: id of the open slot that an email links to. It is listed first, regardless of its place
   * and date.
   */
  readonly posto = input<string>();

  private readonly api = inject(DiscoverApi);
  private readonly auth = inject(AuthService);
  protected readonly back = inject(BackNavigationService);
  private readonly origin = inject(OriginService);
  private readonly storage = inject(StorageService);

  protected readonly board = new ServerResource(
    () =>
      this.api
        .walkIns({ ...this.origin.query(), days: WALKIN_DAYS, place: this.posto() })
        .pipe(map((rows) => ({ rows: this.withRequested(rows), loadedAt: Date.now() }))),
    msg('Non riesco a caricare i walk-in. Controlla la connessione e riprova.'),
  );
  protected readonly cards = computed(() => {
    const { rows = [], loadedAt = 0 } = this.board.value() ?? {};
    const place = ({ id }: WalkIn) => (id === this.posto() ? 0 : 1);
    return rows.toSorted((one, other) => place(one) - place(other)).map((row) => walkInCard(row, loadedAt));
  });
  protected readonly isGone = computed(() => {
    const id = this.posto();
    return Boolean(id) && !this.cards().some((card) => card.id === id);
  });
  protected readonly picked = signal<WalkIn | null>(null);
  /** Stored in the page, so that details typed for one slot are prefilled for the next. */
  protected readonly draft = signal(claimDraftFor(null));
  protected readonly announcement = signal('');

  protected readonly markAsked = ({ id, artist }: WalkIn): void => {
    this.board.update(({ rows, loadedAt }) => ({
      loadedAt,
      rows: rows.map((row) => (row.id === id ? { ...row, claimedByMe: true } : row)),
    }));
    this.announcement.set(
      translate('Richiesta mandata a {name}. Ti conferma via email.', { name: artist.displayName }),
    );
  };

  constructor() {
    new InPageHistory();
    restoreScroll(this.cards);
    void this.origin.locate();
  }

  protected take(row: WalkIn): void {
    const known = claimDraftFor(this.auth.user());
    this.draft.update(({ name, email, note }) => ({
      name: name || known.name,
      email: email || known.email,
      note,
    }));
    this.announcement.set('');
    this.picked.set(row);
  }

  /**
   * Marks the open slots that a visitor has requested without an account, which only the device knows. For
   * signed-in users the server marks them.
   */
  private withRequested(rows: WalkIn[]): WalkIn[] {
    if (this.auth.user()) return rows;
    const requested = requestedSlotIds(this.storage);
    return rows.map((row) => ({ ...row, claimedByMe: row.claimedByMe || requested.includes(row.id) }));
  }
}
