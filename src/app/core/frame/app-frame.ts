import {
  ApplicationRef,
  Component,
  DestroyRef,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { RouterLink, RouterOutlet } from '@angular/router';
import { isOneOf } from '../../domain/cases.ts';
import { translate } from '../../domain/translate.ts';
import { keepFocus } from '../../ui/focus-restoration.ts';
import { Tr } from '../../ui/tr.ts';
import { UndoBar } from '../../ui/undo-bar.ts';
import { BackNavigationService } from '../navigation/back-navigation.ts';
import { HeaderTitleService } from '../navigation/header-title.ts';
import { GlobalErrors } from './global-errors.ts';
import { Environment, PlatformService } from '../device/platform.ts';
import { RefreshCoordinator } from '../pull-to-refresh/refresh-coordinator.ts';
import type { Shell } from '../navigation/route-data.ts';
import { RouteMetaService } from '../navigation/route-meta.ts';
import { ScrollService } from '../navigation/scroll.ts';
import { AuthService } from '../session/auth.ts';
import { UnreachablePage } from '../navigation/unreachable-page.ts';
import { AppHeader } from './app-header.ts';
import { AreaNavigation } from './area-navigation.ts';
import { isPlainClick } from './plain-click.ts';
import { PullIndicator } from '../pull-to-refresh/pull-indicator.ts';
import { SiteFooter } from './site-footer.ts';
import { type SiteCta, SiteHeader } from './site-header.ts';

/** Screens that show the site's footer on phones too. */
const PHONE_FOOTER_SCREENS = new Set(['artisti', 'artista', 'studio-pub']);

/**
 * The app frame, which surrounds every page: headers, navigation, footer, scroll container and
 * pull-to-refresh.
 */
@Component({
  selector: 'vl-app-frame',
  imports: [
    AppHeader,
    AreaNavigation,
    PullIndicator,
    RouterLink,
    RouterOutlet,
    SiteFooter,
    SiteHeader,
    Tr,
    UndoBar,
  ],
  templateUrl: './app-frame.html',
  styleUrl: './app-frame.css',
  host: { '[attr.data-shell]': 'shell()' },
})
export class AppFrame {
  readonly shell = input<Shell>('pub');
  readonly header = input(false);
  readonly tabs = input(false);

  private readonly app = inject(ApplicationRef);
  private readonly auth = inject(AuthService);
  private readonly injector = inject(Injector);
  private readonly scroll = inject(ScrollService);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef);
  protected readonly meta = inject(RouteMetaService).meta;
  protected readonly platform = inject(PlatformService);
  protected readonly headerTitle = inject(HeaderTitleService);
  protected readonly back = inject(BackNavigationService);
  protected readonly globalErrors = inject(GlobalErrors);
  protected readonly unreachable = inject(UnreachablePage);

  private readonly outlet = viewChild.required(RouterOutlet);
  private readonly container = viewChild.required<ElementRef<HTMLElement>>('container');
  private readonly body = viewChild.required<ElementRef<HTMLElement>>('body');

  /** Whether pull-to-refresh is available: only on touch devices, and once the first page has loaded. */
  protected readonly canPull = signal(false);

  protected readonly screen = computed(() => this.meta().screen);
  protected readonly isPub = computed(() => this.shell() === 'pub' && this.screen() !== '');
  protected readonly bare = computed(() => this.meta().bare === true);
  protected readonly narrow = computed(() => this.meta().narrow === true);
  /** Top-level pages have a large title. The brief doesn't, because its title is the current question. */
  protected readonly isMainPage = computed(
    () => this.tabs() && this.meta().back === undefined && this.screen() !== 'brief',
  );
  private readonly isPreReg = computed(() => this.screen() === 'preregistrazione');
  /** Key of the link to highlight in the site's header. */
  protected readonly section = computed(() => (this.screen() === 'artista' ? 'artisti' : this.screen()));
  protected readonly headerOnPhone = computed(() => this.meta().footer === true && !this.platform.isNative());
  protected readonly footerOnPhone = computed(
    () => this.meta().footer === true || PHONE_FOOTER_SCREENS.has(this.screen()),
  );
  protected readonly demoBand = computed(
    () => Environment.demoMode && !this.platform.isNative() && this.screen() !== '' && !this.bare(),
  );
  /**
   * Whether to invite the user to join as an artist. Not for artists, nor on pages that only artists,
   * studios or staff use.
   */
  protected readonly invitesArtists = computed(() => {
    const isForStrangers = isOneOf(this.shell(), 'pub', 'cli') && !this.meta().staff;
    return isForStrangers && !this.isPreReg() && !this.auth.user()?.artistSlug;
  });
  protected readonly canPreRegister = Environment.preregistration;
  protected readonly siteCta = computed<SiteCta | null>(() =>
    this.isPreReg() ? { label: translate('Pre-registrati'), anchor: 'pre-registrazione' } : null,
  );
  protected readonly account = computed(() =>
    this.auth.user()
      ? { label: translate('La tua area'), link: '/accedi/smista' }
      : { label: translate('Accedi'), link: '/accedi' },
  );

  constructor() {
    const destroyed = inject(DestroyRef);
    destroyed.onDestroy(inject(RefreshCoordinator).setFallback(() => this.recreatePage()));
    afterNextRender(() => {
      void this.auth.restore();
      destroyed.onDestroy(this.scroll.attach(this.container().nativeElement, this.host.nativeElement));
      this.host.nativeElement.addEventListener('click', (event) => this.onLinkClick(event), true);
      // Taps made before hydration are handled once the app is stable. Loading the pull indicator earlier
      // would delay them.
      void this.app.whenStable().then(() => this.canPull.set(this.platform.isTouchPrimary()));

      const scrollByKeys = (event: KeyboardEvent) => this.scrollByKeys(event);
      const { ownerDocument } = this.host.nativeElement;
      destroyed.onDestroy(keepFocus(ownerDocument));
      ownerDocument.addEventListener('keydown', scrollByKeys);
      destroyed.onDestroy(() => ownerDocument.removeEventListener('keydown', scrollByKeys));
    });
  }

  async recreatePage(): Promise<void> {
    const { recreatePage } = await import('../pull-to-refresh/recreate-page.ts');
    const [body, container] = [this.body().nativeElement, this.container().nativeElement];
    await recreatePage({ outlet: this.outlet(), body, container }, this.injector);
  }

  protected skipToContent(event: MouseEvent): void {
    if (!isPlainClick(event)) return;
    event.preventDefault();
    this.container().nativeElement.focus();
  }

  /**
   * Gives the focus to the page when a key is pressed and nothing else has it, so that the keyboard scrolls
   * the page. The document itself never scrolls.
   */
  private scrollByKeys({ target, key }: KeyboardEvent): void {
    const { body } = this.host.nativeElement.ownerDocument;
    if (target === body && key !== 'Tab') this.container().nativeElement.focus({ preventScroll: true });
  }

  private onLinkClick(event: MouseEvent): void {
    if (!isPlainClick(event) || !(event.target instanceof Element)) return;
    const link = event.target.closest('a[href]');
    if (link?.closest('[data-vl-jump]')) this.back.markJump();
    // The router ignores links to the current page.
    if (link?.getAttribute('href') === this.meta().path) this.scroll.scrollToTop();
  }
}
