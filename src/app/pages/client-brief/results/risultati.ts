import { Component, DestroyRef, ElementRef, computed, inject, signal, viewChild } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { defer, firstValueFrom } from 'rxjs';
import type { Match } from '../../../../../contract/projects.ts';
import { ProjectsApi } from '../../../core/api/projects-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { errorCode, isNoResponseError } from '../../../core/http/http.ts';
import { restoreScroll } from '../../../core/lists/scroll-restoration.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { NotifyAlerts, type NotifyTarget } from '../../public-artist/notify-alerts.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { Chip } from '../../../ui/chip.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { Facts } from '../../../ui/facts.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { StickyBar } from '../../../ui/sticky-bar.ts';
import { Tr } from '../../../ui/tr.ts';
import { UndoBar } from '../../../ui/undo-bar.ts';
import { OriginService } from '../../client-discovery/origin.ts';
import { fetchArtistPageAhead } from '../../public-artist/fetch-ahead.ts';
import type { BriefContact } from '../brief-contact.ts';
import { stepForMissing } from '../brief-missing.ts';
import { BriefStore } from '../brief-store.ts';
import { HomeCity } from '../home-city.ts';
import { openWizard } from '../open-wizard.ts';
import { BooksNotifySheet } from './books-notify-sheet.ts';
import { InvioSheet } from './invio-sheet.ts';
import { PercheSheet } from './perche-sheet.ts';
import { ResultCard } from './result-card.ts';
import {
  briefLine,
  filterMatches,
  type ResultFilter,
  resultView,
  sendCtaLabel,
  visibleFilterChips,
} from './result-view.ts';
import { SEND_FAILED_TEXT, cleanContact, sendErrorOf } from './send-contact.ts';

/** The artists that match the brief in progress. The client selects up to three and sends it to them. */
@Component({
  selector: 'vl-page-client-risultati',
  imports: [
    BooksNotifySheet,
    Button,
    Chip,
    ChipStrip,
    EmptyState,
    ErrorState,
    Facts,
    HomeCity,
    InvioSheet,
    LoadingRow,
    PercheSheet,
    ResultCard,
    RouterLink,
    StickyBar,
    Tr,
    UndoBar,
  ],
  providers: [NotifyAlerts],
  templateUrl: './risultati.html',
  styleUrl: './risultati.css',
  host: { class: 'vl-page' },
})
export class RisultatiPage {
  protected readonly store = inject(BriefStore);
  private readonly origin = inject(OriginService);
  private readonly projects = inject(ProjectsApi);
  private readonly auth = inject(AuthService);
  private readonly router = inject(Router);
  private readonly life = inject(DestroyRef);
  protected readonly back = inject(BackNavigationService);
  protected readonly alerts = inject(NotifyAlerts);

  private readonly sendButton = viewChild<unknown, ElementRef<HTMLElement>>('sendButton', {
    read: ElementRef,
  });

  /** Null if there is no brief that is open to all artists. Reloaded when the client's city changes. */
  protected readonly found = new ServerResource(() => {
    this.origin.located();
    return defer(() => this.find());
  }, msg('Non siamo riusciti a caricare i risultati. Controlla la connessione e riprova.'));
  private readonly matches = computed(() => this.found.value() ?? []);
  private readonly filters = signal<ReadonlySet<ResultFilter>>(new Set());
  protected readonly why = signal<Match | null>(null);

  protected readonly invioOpen = signal(false);
  // Stored in the page, so that typed details are still there when a sheet is opened again.
  protected readonly alertEmail = signal('');
  protected readonly contact = signal<BriefContact | null>(null);
  protected readonly contactOpen = signal<boolean | null>(null);
  protected readonly contactTried = signal(false);
  private readonly sending = new Mutation(this.invioOpen);
  private readonly refusal = signal<unknown>(null);
  protected readonly sendError = computed(() => {
    const error = this.refusal();
    if (!error) return null;
    const told = sendErrorOf(error);
    return isNoResponseError(error) ? { ...told, message: this.sending.error() ?? '' } : told;
  });
  private readonly storedContact = signal<BriefContact | null>(null);
  /**
   * Ids of the artists to whom the project was sent. Sending clears the store's selection before this page is
   * left.
   */
  private readonly sentTo = signal<readonly string[] | null>(null);

  /**
   * The store's `news` when these artists were loaded. If it has changed by the time of sending, the client
   * has to review the brief first.
   */
  private knownNews = 0;

  private readonly radiusKm = computed(() => this.store.answers().radiusKm);
  protected readonly total = computed(() => this.matches().length);
  protected readonly chips = computed(() =>
    visibleFilterChips(this.matches(), this.filters(), this.radiusKm()),
  );
  protected readonly results = computed(() =>
    filterMatches(this.matches(), this.filters(), this.radiusKm()).map((match) =>
      resultView(match, this.alerts.alerted()),
    ),
  );
  protected readonly line = computed(() => briefLine(this.store.answers()));

  protected readonly selected = computed(() => this.sentTo() ?? this.store.selectedArtistIds());
  protected readonly count = computed(() => this.selected().length);
  protected readonly full = computed(() => this.sentTo() !== null || !this.store.canSelectMore());
  protected readonly ctaLabel = computed(() => sendCtaLabel(this.count()));

  protected readonly signedIn = computed(() => this.auth.user() !== null);
  protected readonly identity = computed<BriefContact | null>(() => {
    const user = this.auth.user();
    const contact = this.storedContact();
    return user ? { name: user.name ?? '', email: user.email, phone: contact?.phone ?? '' } : contact;
  });
  protected readonly isSending = computed(() => this.store.sending() || this.sending.busy());

  constructor() {
    new InPageHistory();
    restoreScroll(this.results);
    fetchArtistPageAhead();
  }

  private async find(): Promise<readonly Match[] | null> {
    const matches = (await this.store.openToAll()) ? await this.store.loadMatches() : null;
    this.knownNews = this.store.news();
    // The brief has already been sent, from another device or from here without getting a response. The wizard
    // says so, and links to the project.
    if (this.store.isSent() && !this.life.destroyed) {
      await openWizard(this.store, this.router, { missing: [] }, { replaceUrl: true });
    }
    return matches;
  }

  protected toggleFilter(id: ResultFilter): void {
    const filters = new Set(this.filters());
    if (!filters.delete(id)) filters.add(id);
    this.filters.set(filters);
  }

  protected clearFilters(): void {
    this.filters.set(new Set());
  }

  protected toggle(artistId: string): void {
    if (this.sentTo() === null) this.store.toggleArtist(artistId);
  }

  protected openWhy(artistId: string): void {
    this.why.set(this.matches().find(({ artist }) => artist.id === artistId) ?? null);
  }

  protected notify(artist: NotifyTarget): void {
    this.alertEmail.update((typed) => typed || (this.identity()?.email ?? ''));
    this.alerts.notify(artist);
  }

  protected goToSend(): void {
    this.sendButton()?.nativeElement.focus();
  }

  protected openInvio(): void {
    if (this.count() === 0) return;
    this.refusal.set(null);
    this.invioOpen.set(true);
    void this.readContact();
  }

  protected send(contact: BriefContact | null): void {
    if (this.isSending() || !this.count()) return;
    this.refusal.set(null);
    const selection = this.selected();
    this.sending.send(this.store.send(cleanContact(contact), this.knownNews), {
      task: msg('mandare il tuo progetto'),
      fallback: SEND_FAILED_TEXT,
      done: (result) => {
        if (!result) {
          this.invioOpen.set(false);
          void openWizard(this.store, this.router, { missing: [] });
          return;
        }
        this.sentTo.set(selection);
        const token = encodeURIComponent(result.project.publicToken);
        void this.back.jump(`/app/progetti/inviato?progetto=${token}`, { replaceUrl: true });
      },
      failed: (error) => {
        this.refusal.set(error);
        if (this.sendError()?.needsContact) this.contactOpen.set(true);
        // Reload the results, so that the project can be sent to the remaining artists.
        if (errorCode(error) === 'TARGET_CLOSED') this.found.load();
      },
    });
  }

  protected fixBrief(): void {
    this.invioOpen.set(false);
    this.openBriefAt(stepForMissing(this.store.mode(), this.store.missing()));
  }

  protected editBrief(): void {
    this.openBriefAt(this.store.totalSteps() - 1);
  }

  protected goBrief(): void {
    void this.store.start({ mode: 'discovery' });
    void this.router.navigateByUrl('/app/progetti/brief');
  }

  private openBriefAt(step: number): void {
    this.store.goTo(step);
    void this.router.navigateByUrl('/app/progetti/brief');
  }

  /** Loads the contact details that are stored with the draft, so that the client needn't type them again. */
  private async readContact(): Promise<void> {
    const token = this.store.token();
    if (token === null || this.storedContact()) return;
    try {
      const { contact } = await firstValueFrom(this.projects.draft(token));
      if (!contact?.name && !contact?.email && !contact?.phone) return;
      const { name, email, phone } = contact;
      this.storedContact.set({ name: name ?? '', email: email ?? '', phone: phone ?? '' });
    } catch {
      // The sheet then asks for the contact details.
    }
  }
}
