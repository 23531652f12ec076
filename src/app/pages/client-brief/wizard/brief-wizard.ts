import {
  ApplicationRef,
  Component,
  DOCUMENT,
  DestroyRef,
  type ElementRef,
  Injector,
  afterNextRender,
  afterRenderEffect,
  computed,
  effect,
  inject,
  input,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import type { StyleExamples } from '../../../../../contract/directory.ts';
import { BRIEF_TEXT_MAX } from '../../../../../contract/limits.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { errorCode } from '../../../core/http/http.ts';
import { pollWhileVisible } from '../../../core/server-state/polling.ts';
import { ScrollService } from '../../../core/navigation/scroll.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { briefEntryFromQuery, briefEntryQuery } from '../../../domain/brief/brief-entry.ts';
import { RADIUS_OPTIONS } from '../../../domain/brief/brief-options.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { Avatar } from '../../../ui/avatar.ts';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Spinner } from '../../../ui/spinner.ts';
import { StepStrip } from '../../../ui/step-strip.ts';
import { StickyBar } from '../../../ui/sticky-bar.ts';
import { Tr } from '../../../ui/tr.ts';
import type { BodyMapState } from '../body-map-view.ts';
import { type BriefContact, sendRoute, needsContactSheet } from '../brief-contact.ts';
import type { BriefStep } from '../brief-steps.ts';
import { BriefStore } from '../brief-store.ts';
import { openWizard } from '../open-wizard.ts';
import { PhotoWait } from '../photo-wait.ts';
import { SAVE_OFFLINE_TEXT, contextErrorText } from '../wizard-texts.ts';
import { BodyMap } from './body-map.ts';
import {
  BriefRefs,
  BriefSummary,
  BudgetTiming,
  CharCounter,
  ContactSheet,
  GalleriaSheet,
  HomeCity,
  OptionList,
  OptionRow,
  SizeStep,
  StyleInfoSheet,
  TextArea,
} from './later-steps.ts';
import { StylePicker } from './style-picker.ts';

/**
 * The only steps in the page's main bundle. Even on a slow phone, going from one to the other needn't wait
 * for more code.
 */
const FIRST_STEPS: readonly BriefStep[] = ['zone', 'style'];

/** How often changes from other devices are loaded. */
const OTHER_DEVICES_MS = 30_000;

/**
 * Wizard in which a client describes a tattoo, one question at a time. `BriefStore` keeps the answers after
 * the page is left.
 */
@Component({
  selector: 'vl-page-client-brief',
  imports: [
    Avatar,
    BodyMap,
    BriefRefs,
    BriefSummary,
    BudgetTiming,
    Button,
    Card,
    CharCounter,
    ContactSheet,
    GalleriaSheet,
    HomeCity,
    LoadingRow,
    OptionList,
    OptionRow,
    PhotoWait,
    RouterLink,
    SizeStep,
    Spinner,
    StepStrip,
    StickyBar,
    StyleInfoSheet,
    StylePicker,
    TextArea,
    Tr,
  ],
  templateUrl: './brief-wizard.html',
  styleUrl: './brief-wizard.css',
  host: { class: 'vl-page' },
})
export class BriefPage {
  readonly artista = input<string>();
  readonly wanted = input<string>();
  readonly flash = input<string>();
  readonly studio = input<string>();
  /** Id of the studio member who should get the brief. Without it, the brief goes to the studio's desk. */
  readonly membro = input<string>();

  protected readonly store = inject(BriefStore);
  protected readonly back = inject(BackNavigationService);
  private readonly auth = inject(AuthService);
  private readonly document = inject(DOCUMENT);
  private readonly injector = inject(Injector);
  protected readonly router = inject(Router);
  private readonly scroll = inject(ScrollService);
  private readonly heading = viewChild<ElementRef<HTMLElement>>('heading');
  private readonly undo = new InPageHistory({
    steps: {
      current: () => String(this.store.step()),
      show: (step) => this.show(Number(step)),
    },
  });

  private readonly requested = computed(() =>
    briefEntryFromQuery({
      artista: this.artista(),
      wanted: this.wanted(),
      flash: this.flash(),
      studio: this.studio(),
      membro: this.membro(),
    }),
  );
  private readonly entered = signal(false);
  private readonly isNewcomer = !this.store.isOnDevice();
  protected readonly booted = computed(
    () => this.entered() || (this.isNewcomer && this.requested().mode === 'discovery'),
  );
  protected readonly map = signal<BodyMapState>({ view: 'FRONT', mapRegion: null, allZones: false });
  protected readonly openZone = signal<string | null>(null);
  protected readonly sheet = signal<'galleria' | 'stile' | 'contatti' | null>(null);
  protected readonly infoStyle = signal('');
  protected readonly styleExamples = new Map<string, StyleExamples>();
  // Stored in the page, so that typed details are still there when the sheet is opened again.
  protected readonly contact = signal<BriefContact>({ name: '', email: '', phone: '' });
  protected readonly contactTried = signal(false);
  protected readonly sending = new Mutation();
  /**
   * Whether the recipient no longer accepts the brief, or the wanted post or flash design is gone. The brief
   * can still go to other artists.
   */
  protected readonly isGone = signal(false);
  /**
   * True once the app is stable and early taps have been replayed. Loading more code before that would delay
   * them.
   */
  protected readonly awake = signal(false);
  /** Whether the client has opened a step or a sheet that isn't in the main bundle. */
  protected readonly needsMore = computed(
    () => this.sheet() !== null || !FIRST_STEPS.includes(this.store.stepId()),
  );

  /** The store may still be sending if the client has left the page and returned. */
  protected readonly busy = computed(() => this.store.sending() || this.sending.busy());
  protected readonly entryError = computed(() => {
    const error = this.store.contextError();
    return error ? contextErrorText(this.requested().mode, error) : '';
  });
  protected readonly saveError = computed(() =>
    this.store.saveState() === 'error' ? translate(SAVE_OFFLINE_TEXT) : '',
  );
  protected readonly profileLink = computed(() => {
    const artist = this.store.target();
    const studio = this.store.studio();
    if (artist) return ['/artisti', artist.slug];
    return studio && ['/studi', studio.slug];
  });

  protected readonly travels = RADIUS_OPTIONS;
  protected readonly maxText = BRIEF_TEXT_MAX;

  constructor() {
    const app = inject(ApplicationRef);
    afterNextRender(() => void app.whenStable().then(() => this.awake.set(true)));
    afterRenderEffect(() => {
      const entry = this.requested();
      untracked(() => void this.store.enter(entry).finally(() => this.entered.set(true)));
    });
    this.back.useHandler(() => this.previousStep(), { chevron: false });
    pollWhileVisible(() => void this.store.refresh(), OTHER_DEVICES_MS);
    // The client has seen that the brief was sent, so start a new one, unless there are unsaved texts that
    // they may want to copy.
    inject(DestroyRef).onDestroy(() => {
      if (this.store.isSent() && !this.store.lateTexts().length) void this.store.startNew();
    });
    const known = this.store.moved();
    // If the recipient was changed on another device, update the URL, or a reload would change it back.
    effect(() => {
      const moved = this.store.moved();
      if (!moved || moved === known) return;
      const queryParams = briefEntryQuery(moved.to);
      void this.router.navigate(['/app/progetti/brief'], { queryParams, replaceUrl: true });
    });
  }

  protected retryEntry(): void {
    void this.store.start(this.requested());
  }

  /** Reloads the page to load the missing code. The answers are stored on the device. */
  protected reload(): void {
    this.document.defaultView?.location.reload();
  }

  protected retrySave(): void {
    void this.store.flush();
  }

  protected next(): void {
    this.undo.move(() => this.store.next());
    this.afterStepChange();
  }

  protected go(step: number): void {
    if (step !== this.store.step()) this.undo.move(() => this.show(step));
  }

  protected decideLater(): void {
    this.undo.move(() => this.store.decideLater());
    this.afterStepChange();
  }

  protected openInfo(style: string): void {
    this.infoStyle.set(style);
    this.sheet.set('stile');
  }

  protected applyInfo(style: string): void {
    this.store.applyStyleInfo(style);
    this.sheet.set(null);
  }

  protected openArtist(slug: string): void {
    this.sheet.set(null);
    void this.router.navigate(['/artisti', slug], { queryParams: this.back.from() });
  }

  protected async startNew(): Promise<void> {
    await this.store.startNew();
    this.afterStepChange();
  }

  /** Completes the brief: shows the matching artists or, if there is a recipient, sends it. */
  protected find(): void {
    if (!this.store.ready() || this.busy()) return;
    this.sending.clearError();
    this.isGone.set(false);
    const mode = this.store.mode();
    if (sendRoute(mode) === 'results') {
      this.sending.send(this.openResults(), { task: null, fallback: SAVE_OFFLINE_TEXT });
    } else if (needsContactSheet(mode, this.auth.isAuthenticated())) {
      this.sheet.set('contatti');
    } else {
      this.send({});
    }
  }

  /** Opens the same brief to all artists. */
  protected async findOthers(): Promise<void> {
    this.sending.clearError();
    this.isGone.set(false);
    await this.store.start({ mode: 'discovery' });
    await openWizard(this.store, this.router, { missing: [...this.store.missing()] });
  }

  private async openResults(): Promise<void> {
    await this.store.flush();
    await this.router.navigateByUrl('/app/risultati');
  }

  protected send(contact: Partial<BriefContact>): void {
    if (this.busy()) return;
    const isForStudio = sendRoute(this.store.mode()) === 'studio';
    const sent: Promise<unknown> = isForStudio ? this.store.sendToStudio(contact) : this.store.send(contact);
    this.sending.send(sent, {
      task: msg('mandare il tuo progetto'),
      fallback: msg('Il brief non è partito: controlla la connessione e riprova.'),
      // The server's message sounds temporary, but a wanted post that has ended doesn't reopen.
      failed: (error) => {
        const code = errorCode(error);
        if (code !== 'TARGET_CLOSED' && code !== 'FLASH_TAKEN') return undefined;
        this.isGone.set(true);
        // The sheet would cover the button that leads to other artists.
        this.sheet.set(null);
        return this.store.mode() === 'wanted' ? () => contextErrorText('wanted', 'NOT_FOUND') : undefined;
      },
      done: (result) => {
        this.sheet.set(null);
        if (!result) return;
        const token = this.store.lastSent()?.project.publicToken;
        const query = token ? `?progetto=${encodeURIComponent(token)}` : '';
        void this.back.jump(`/app/progetti/inviato${query}`, { replaceUrl: true });
      },
    });
  }

  private show(step: number): void {
    this.store.goTo(step);
    this.afterStepChange();
  }

  private previousStep(): boolean {
    const moved = this.store.previous();
    if (moved) this.afterStepChange();
    return moved;
  }

  private afterStepChange(): void {
    this.scroll.resetScroll();
    afterNextRender(() => this.heading()?.nativeElement.focus({ preventScroll: true }), {
      injector: this.injector,
    });
  }
}
