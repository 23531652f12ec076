import {
  Component,
  DOCUMENT,
  DestroyRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  input,
  signal,
} from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import type { PublicArtistProfile } from '../../../../contract/directory.ts';
import { DiscoverApi } from '../../core/api/discover-api.ts';
import { BackNavigationService } from '../../core/navigation/back-navigation.ts';
import { ExternalLink } from '../../core/links/external-link.ts';
import { NotifyAlerts } from './notify-alerts.ts';
import { PlatformService, WEB_ORIGIN } from '../../core/device/platform.ts';
import { ServerResource } from '../../core/server-state/server-resource.ts';
import { AuthService } from '../../core/session/auth.ts';
import { InPageHistory } from '../../core/navigation/in-page-history.ts';
import { booksSummaryFromArtist } from '../../domain/artists/artist-rows.ts';
import { briefEntryQuery } from '../../domain/brief/brief-entry.ts';
import { instagramHandle, instagramProfileUrl } from '../../domain/contacts/contact-links.ts';
import type { FlashAction } from '../../domain/artists/flash-status.ts';
import { joinNames } from '../../domain/short-texts.ts';
import { localizeStyles } from '../../domain/catalog/style-names.ts';
import { Aside } from '../../ui/aside.ts';
import { BadgeLabel } from '../../ui/badge.ts';
import { BooksStatusBlock } from '../../ui/books-status.ts';
import { Button } from '../../ui/button.ts';
import { Card } from '../../ui/card.ts';
import { EmptyState } from '../../ui/empty-state.ts';
import { ErrorState } from '../../ui/error-state.ts';
import { FitReasons } from '../../ui/fit-reasons.ts';
import { IconButton } from '../../ui/icon-button.ts';
import { LoadingRow } from '../../ui/loading-row.ts';
import { StarPhoto } from '../../ui/star-photo.ts';
import { Tr } from '../../ui/tr.ts';
import { UndoBar } from '../../ui/undo-bar.ts';
import { ArtistSections } from './artist-sections.ts';
import {
  activeBooksAlert,
  artistCtaLabel,
  artistPlaceLine,
  offersBooksAlert,
} from './artist-header-texts.ts';
import { AvvisamiSheet } from './avvisami-sheet.ts';
import { fitOfBegunBrief } from './begun-brief.ts';
import type { BriefFit } from './brief-fit.ts';
import { ListaSheet } from './lista-sheet.ts';
import { RivendicaSheet } from './rivendica-sheet.ts';
import { shareLink } from './share-link.ts';
import { TypedForm } from './typed-form.ts';

type ArtistPageSheet = 'lista' | 'avvisami' | 'rivendica';

const COPIED_MS = 2000;

/** Content of an artist's public page, with everything that a visitor can do there. */
@Component({
  selector: 'vl-artist-profile',
  imports: [
    ArtistSections,
    Aside,
    AvvisamiSheet,
    BadgeLabel,
    BooksStatusBlock,
    Button,
    Card,
    EmptyState,
    ErrorState,
    ExternalLink,
    FitReasons,
    IconButton,
    ListaSheet,
    LoadingRow,
    RivendicaSheet,
    RouterLink,
    StarPhoto,
    Tr,
    UndoBar,
  ],
  templateUrl: './artist-profile.html',
  styleUrl: './artist-profile.css',
  providers: [NotifyAlerts],
})
export class ArtistProfile {
  readonly slug = input.required<string>();
  readonly resource = input.required<ServerResource<PublicArtistProfile>>();

  private readonly auth = inject(AuthService);
  private readonly back = inject(BackNavigationService);
  private readonly discover = inject(DiscoverApi);
  private readonly document = inject(DOCUMENT);
  private readonly router = inject(Router);
  private readonly isNative = inject(PlatformService).isNative;

  protected readonly artist = computed(() => this.resource().value());
  protected readonly claimed = computed(() => {
    const artist = this.artist();
    return artist?.claimed ? artist : null;
  });
  protected readonly unclaimed = computed(() => {
    const artist = this.artist();
    return artist && !artist.claimed ? artist : null;
  });
  protected readonly from = this.back.from;

  // The artist

  protected readonly styles = computed(() => joinNames(localizeStyles(this.artist()?.styles)));
  /** Italian style names. They determine the stock image. */
  protected readonly stockImageStyles = computed(() => joinNames(this.artist()?.styles));
  protected readonly place = computed(() => {
    const artist = this.claimed();
    if (artist) return artistPlaceLine(artist.city, artist.studioName, artist.studio);
    return { text: this.unclaimed()?.where ?? '', sep: '', studio: null };
  });
  protected readonly photo = computed(
    () => this.claimed()?.photoUrl ?? this.claimed()?.coverUrls.at(0) ?? null,
  );
  protected readonly books = computed(() => {
    const artist = this.claimed();
    return artist && booksSummaryFromArtist(artist);
  });

  // Actions for the visitor

  /** Null for visitors who haven't started a brief. */
  protected readonly fit = signal<BriefFit | null>(null);
  protected readonly seeking = computed(() => this.claimed()?.lookingForText?.trim() ?? '');
  protected readonly ctaLabel = computed(() =>
    artistCtaLabel(this.fit()?.hasBrief() ?? false, this.claimed()?.displayName ?? ''),
  );
  protected readonly briefQuery = computed(() => ({
    ...briefEntryQuery({ mode: 'direct', artistSlug: this.slug() }),
    ...this.from(),
  }));

  protected readonly alerts = inject(NotifyAlerts);
  /** Whether to offer an alert for the day on which the books open. */
  protected readonly offerBooksAlert = computed(() => {
    const artist = this.claimed();
    return artist !== null && offersBooksAlert(artist.books.status, this.auth.isArtist());
  });
  /**
   * The visitor's alerts. If they can't be loaded, the page may offer an alert that already exists, which
   * does no harm.
   */
  private readonly rules = new ServerResource(() =>
    this.offerBooksAlert() && this.auth.isAuthenticated() ? this.discover.alerts() : null,
  );
  protected readonly booksWatching = computed(
    () =>
      this.alerts.alerted().has(this.slug()) || activeBooksAlert(this.rules.value(), this.slug()) !== null,
  );

  // Unclaimed profiles

  protected readonly handle = computed(() => instagramHandle(this.unclaimed()?.instagram));
  protected readonly igUrl = computed(() => instagramProfileUrl(this.unclaimed()?.instagram));
  protected readonly source = computed(() => this.unclaimed()?.sourceText?.trim() ?? '');

  protected readonly sheet = signal<ArtistPageSheet | null>(null);
  protected readonly waiting = new TypedForm(
    { name: '', email: '', hours: '', days: '' },
    () => this.sheet() === 'lista',
  );
  protected readonly alerting = new TypedForm(
    { email: '' },
    () => this.sheet() === 'avvisami' || this.alerts.asking() !== null,
  );
  protected readonly claiming = new TypedForm(
    { instagram: '', email: '' },
    () => this.sheet() === 'rivendica',
  );
  protected readonly visitor = computed(() => this.auth.user());
  protected readonly signedIn = this.auth.isAuthenticated;
  protected readonly copied = signal(false);
  private copiedTimer?: ReturnType<typeof setTimeout>;

  constructor() {
    new InPageHistory();
    const injector = inject(Injector);
    afterNextRender(async () => this.fit.set(await fitOfBegunBrief(this.claimed, injector)));
    inject(DestroyRef).onDestroy(() => clearTimeout(this.copiedTimer));
  }

  protected async notifyBooks(): Promise<void> {
    // The visitor may tap before the session has been restored.
    await this.auth.restore();
    this.alerts.notify({ id: this.slug(), name: this.claimed()?.displayName ?? '' });
  }

  protected onFlash({ id: flashId, action }: { id: string; action: FlashAction }): void {
    switch (action) {
      case 'REQUEST':
        void this.router.navigate(['/app/progetti/brief'], {
          queryParams: { ...briefEntryQuery({ mode: 'flash', flashId }), ...this.from() },
        });
        break;
      case 'NOTIFY_BOOKS':
        void this.notifyBooks();
        break;
      case 'WATCHING':
        void this.router.navigate(['/app/avvisi'], { queryParams: this.from() });
        break;
    }
  }

  protected async share(): Promise<void> {
    const artist = this.artist();
    if (!artist) return;
    const origin = this.isNative() ? WEB_ORIGIN : location.origin;
    const link = `${origin}/artisti/${encodeURIComponent(artist.slug)}`;
    if ((await shareLink(this.document, `${artist.displayName} · Vellora`, link)) !== 'copied') return;
    clearTimeout(this.copiedTimer);
    this.copied.set(true);
    this.copiedTimer = setTimeout(() => this.copied.set(false), COPIED_MS);
  }
}
