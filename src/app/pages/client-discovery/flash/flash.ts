import { Component, computed, inject, input, signal, untracked } from '@angular/core';
import { type Params, Router, RouterLink } from '@angular/router';
import type { Flash } from '../../../../../contract/discovery.ts';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { renderIncrementally } from '../../../core/lists/incremental-rendering.ts';
import { restoreScroll } from '../../../core/lists/scroll-restoration.ts';
import { NotifyAlerts } from '../../public-artist/notify-alerts.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { ScrollService } from '../../../core/navigation/scroll.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { ownProjectTokens } from '../own-project-tokens.ts';
import { flashCardModel } from '../../../domain/artists/flash-cards.ts';
import type { FlashAction } from '../../../domain/artists/flash-status.ts';
import { styleNameBySlug } from '../../../domain/catalog/style-names.ts';
import { currentStyleSlug } from '../../../domain/catalog/styles.ts';
import { Button } from '../../../ui/button.ts';
import { Chip } from '../../../ui/chip.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { FlashCardWidget } from '../../../ui/flash-card.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { StiliSheet } from '../../../ui/stili-sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { UndoBar } from '../../../ui/undo-bar.ts';
import {
  flashBoardEmpty,
  flashBriefParams,
  flashNotifyKind,
  isTruthyParam,
  notifyTargetId,
} from './flash-board.ts';
import { FlashNotifySheet } from './notify-sheet.ts';

/** Board with the flash designs of all artists. */
@Component({
  selector: 'vl-page-client-flash',
  imports: [
    Button,
    Chip,
    ChipStrip,
    EmptyState,
    ErrorState,
    FlashCardWidget,
    FlashNotifySheet,
    LoadingRow,
    RouterLink,
    StiliSheet,
    Tr,
    UndoBar,
  ],
  providers: [NotifyAlerts],
  templateUrl: './flash.html',
  styles: `
    /* Keeps the error in view, however far down the design is. */
    .failure {
      position: var(--vl-stays);
      bottom: 6px;
      z-index: var(--vl-level-undo);
      border-radius: var(--vl-round-card);
      background: var(--vl-ground);
    }
  `,
  host: { class: 'vl-page' },
})
export class FlashPage {
  readonly stile = input<string>();
  /** Query parameter: id of a design. The page lists similar designs, but not this one. */
  readonly simile = input<string>();
  readonly disponibili = input<string>();

  private readonly api = inject(DiscoverApi);
  private readonly auth = inject(AuthService);
  protected readonly back = inject(BackNavigationService);
  private readonly router = inject(Router);
  private readonly scroll = inject(ScrollService);
  protected readonly alerts = inject(NotifyAlerts);
  private readonly tokens = ownProjectTokens();

  protected readonly styleSlug = computed(() => currentStyleSlug(this.stile()?.trim()));
  protected readonly styleName = computed(() => styleNameBySlug(this.styleSlug()));
  protected readonly onlyAvailable = computed(() => isTruthyParam(this.disponibili()));
  protected readonly stylesOpen = signal(false);
  protected readonly styleSearch = signal('');
  protected readonly notifyFor = signal<Flash | null>(null);
  /** Stored in the page, so that an email address typed for one design is prefilled for the next. */
  protected readonly notifyEmail = signal('');

  protected readonly board = new ServerResource(() => {
    const filter = {
      style: this.styleSlug() ?? undefined,
      onlyAvailable: this.onlyAvailable() || undefined,
    };
    return untracked(() => this.api.flash({ ...filter, tokens: this.tokens() }));
  });
  /** Designs hidden by the "Solo disponibili" filter. Loaded only if that filter leaves nothing to show. */
  private readonly hidden = new ServerResource(() =>
    this.onlyAvailable() && !this.styleSlug() && this.board.value()?.length === 0
      ? this.api.flash({ tokens: untracked(this.tokens) })
      : null,
  );
  private readonly list = computed(() => {
    const alerted = this.alerts.alerted();
    return (this.board.value() ?? []).map((flash) => ({
      ...flash,
      watchedByMe: flash.watchedByMe || alerted.has(notifyTargetId(flash)),
    }));
  });
  protected readonly tiles = computed(() => {
    const source = this.styleSlug() ? this.simile() : null;
    return this.list()
      .filter(({ id }) => id !== source)
      .map((flash) => ({
        flash,
        card: flashCardModel(flash),
        link: ['/artisti', flash.artist.slug],
        notifies: notifyTargetId(flash),
      }));
  });
  protected readonly renderedTiles = renderIncrementally(this.tiles);
  protected readonly empty = computed(() =>
    flashBoardEmpty({
      styleSlug: this.styleSlug(),
      onlyAvailable: this.onlyAvailable(),
      hasReserved: (this.hidden.value() ?? []).some(({ status }) => status === 'RESERVED'),
      isSimilar: Boolean(this.simile()?.trim()),
    }),
  );
  protected readonly showFilters = computed(
    () =>
      this.board.state() !== 'ready' ||
      this.list().length > 0 ||
      this.styleSlug() !== null ||
      this.onlyAvailable(),
  );

  constructor() {
    new InPageHistory();
    restoreScroll(this.renderedTiles);
  }

  protected onAction(flash: Flash, action: FlashAction): void {
    this.alerts.error.set(null);
    const from = this.back.from();
    switch (action) {
      case 'REQUEST':
        return this.open(['/app/progetti/brief'], flashBriefParams(flash.id, from));
      case 'WATCHING':
        return this.open(['/app/avvisi'], from);
      case 'MINE':
        return flash.myRequestToken ? this.open(['/app/progetti', flash.myRequestToken], from) : undefined;
      case 'SIMILAR':
        return this.similar(flash);
      default:
        return this.notify(flash);
    }
  }

  protected undoNotify(targetId: string): void {
    // The board may have been reloaded since, and include the alert.
    this.board.update((list) =>
      list.map((flash) => (notifyTargetId(flash) === targetId ? { ...flash, watchedByMe: false } : flash)),
    );
    this.alerts.undo();
  }

  protected setStyle(stile: string): void {
    this.stylesOpen.set(false);
    this.filter({ stile, simile: null });
    this.scroll.scrollToTop();
  }

  protected clearFilter(): void {
    this.filter({ stile: null, simile: null });
  }

  protected toggleAvailable(): void {
    this.filter({ disponibili: this.onlyAvailable() ? null : '1' });
  }

  protected clearAll(): void {
    void this.router.navigate(['/app/flash'], { replaceUrl: true });
  }

  private notify(flash: Flash): void {
    if (!this.auth.isAuthenticated()) return this.notifyFor.set(flash);
    const design = flashNotifyKind(flash) === 'flash' ? flash.title : undefined;
    this.alerts.notify({ id: notifyTargetId(flash), name: flash.artist.displayName, design });
  }

  private similar({ id, style, artist }: Flash): void {
    if (!style) return this.open(['/artisti', artist.slug], this.back.from());
    this.filter({ stile: style.slug, simile: id });
    this.scroll.scrollToTop();
  }

  private open(commands: string[], queryParams: Params): void {
    void this.router.navigate(commands, { queryParams });
  }

  private filter(queryParams: Params): void {
    void this.router.navigate(['/app/flash'], {
      queryParams,
      queryParamsHandling: 'merge',
      replaceUrl: true,
    });
  }
}
