import { Location } from '@angular/common';
import { DestroyRef, Injectable, computed, inject, signal } from '@angular/core';
import {
  type Event,
  NavigationEnd,
  NavigationSkipped,
  NavigationStart,
  type Params,
  Router,
} from '@angular/router';
import { deviceHasProjects, isProjectsListPath, isProtectedPath } from './access-rules.ts';
import { type NavigationKind, recordNavigation, replaceNewest } from './back-stack.ts';
import { PlatformService } from '../device/platform.ts';
import { isAuthPath, safeReturnPath } from '../session/return-paths.ts';
import { type RouteMeta, RouteMetaService, pathOf } from './route-meta.ts';
import { AuthService } from '../session/auth.ts';
import { stepCount } from './step-count.ts';
import { StorageService } from '../device/storage.ts';

/** Query parameter with the URL from which a page was opened. */
export const ORIGIN_PARAM = 'da';

interface NavigationMark {
  readonly vl: 'jump' | 'back';
}

/** Pass it as `info` when navigating to another section. "Back" then doesn't return to the previous one. */
export const JUMP_NAVIGATION: NavigationMark = { vl: 'jump' };
export const BACK_NAVIGATION: NavigationMark = { vl: 'back' };

export type BackTrigger = 'chevron' | 'hardware';

interface BackHandler {
  /** Returns true if it has handled "back" itself. */
  readonly run: () => boolean;
  readonly chevron: boolean;
}

interface HandlerOptions {
  /** False if only the phone's hardware back button runs the handler. */
  chevron?: boolean;
}

/** Targets of "back" on public pages that were opened directly, by screen. */
const PUBLIC_BACK_FALLBACKS: Readonly<Record<string, string>> = {
  artista: '/artisti',
  'studio-pub': '/artisti',
};

/**
 * Decides where "back" leads. The app keeps its own list of visited URLs, because the browser's history is no
 * help after a push notification, a reload or a change of section.
 */
@Injectable({ providedIn: 'root' })
export class BackNavigationService {
  private readonly router = inject(Router);
  private readonly location = inject(Location);
  private readonly platform = inject(PlatformService);
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly meta = inject(RouteMetaService).meta;

  private readonly stack = signal<readonly string[]>(this.router.navigated ? [this.router.url] : []);
  private readonly handlers = signal<readonly BackHandler[]>([]);
  /** Kind of the navigation in progress. */
  private kind: NavigationKind = 'push';
  private nextKind: NavigationKind | null = null;

  readonly canBack = computed(
    () =>
      this.handlers().some((handler) => handler.chevron) ||
      (this.origin() ?? this.routeFallback() ?? this.previous() ?? this.publicFallback()) !== null,
  );

  /**
   * The query parameters for a link to a page whose back button should return here. They contain this page's
   * URL and the one from which it was opened, but no earlier ones, or URLs would grow with every link. URLs
   * with a secret token are left out, because users share links. "Back" still works then, until the page is
   * reloaded.
   */
  readonly from = computed((): Params => {
    const { access, url } = this.meta();
    const hasKey = access === 'token' || (access === 'alertLink' && /[?&]t=/.test(url));
    return hasKey ? {} : { [ORIGIN_PARAM]: this.shorten(this.currentUrl(), 1) };
  });

  constructor() {
    this.router.events.subscribe((event) => this.follow(event));
  }

  /**
   * Lets a page handle "back" itself before it is left, for example to undo a step. Returns a function that
   * removes the handler.
   */
  register(run: () => boolean, { chevron = true }: HandlerOptions = {}): () => void {
    const handler: BackHandler = { run, chevron };
    this.handlers.update((handlers) => [...handlers, handler]);
    return () => this.handlers.update((handlers) => handlers.filter((other) => other !== handler));
  }

  /** Like `register`, until the component that is being created is destroyed. */
  useHandler(run: () => boolean, options?: HandlerOptions): void {
    inject(DestroyRef).onDestroy(this.register(run, options));
  }

  /** Goes back one step. Returns false if there is nowhere to go. */
  back(trigger: BackTrigger = 'chevron'): boolean {
    if (this.runHandlers(trigger)) return true;

    const known = this.origin() ?? this.routeFallback();
    if (known !== null) return this.goBackTo(known);
    if (this.previous() !== null) return this.stepBackInHistory();
    const fallback = this.publicFallback();
    if (fallback !== null) return this.goBackTo(fallback);

    const root = shellRoot(this.meta(), this.auth.isArtist());
    if (root === this.meta().path) return false;
    void this.jump(root, { replaceUrl: true });
    return true;
  }

  /** Returns the page from which this one was opened, if the URL names it and the user may open it. */
  origin(): string | null {
    const { url, path } = this.meta();
    const value: unknown = this.router.parseUrl(url).queryParams[ORIGIN_PARAM];
    const target = safeReturnPath(value, { allowAuth: isAuthPath(path) });
    return target !== null && this.leadsAway(target) ? target : null;
  }

  /** Returns the previous page, if the user may still open it. */
  previous(): string | null {
    const entry = this.stack().at(-2);
    if (entry === undefined || !this.reachable(entry)) return null;
    return isAuthPath(pathOf(entry)) && !isAuthPath(this.meta().path) ? null : entry;
  }

  /** Opens another section, or leaves a flow to which "back" must not return. */
  jump(url: string, options: { replaceUrl?: boolean } = {}): Promise<boolean> {
    return this.router.navigateByUrl(url, { ...options, info: JUMP_NAVIGATION });
  }

  /** Marks the navigation that the current click is about to start as a jump to another section. */
  markJump(): void {
    this.nextKind = 'jump';
    setTimeout(() => {
      if (this.nextKind === 'jump') this.nextKind = null;
    });
  }

  /** Call it after changing the page's URL without a navigation. */
  replaced(url: string): void {
    this.stack.update((stack) => replaceNewest(stack, url));
  }

  resetHistory(): void {
    this.stack.set([this.currentUrl()]);
  }

  private follow(event: Event): void {
    if (event instanceof NavigationStart) {
      this.kind = this.nextKind ?? this.kindOfCurrentNavigation();
      this.nextKind = null;
    } else if (event instanceof NavigationSkipped) {
      // The router skips a move between two history entries with the same URL. `nextKind` was meant for that
      // move, not for the next navigation.
      this.nextKind = null;
    } else if (event instanceof NavigationEnd) {
      this.stack.update((stack) => recordNavigation(stack, this.kind, event.urlAfterRedirects));
    }
  }

  private kindOfCurrentNavigation(): NavigationKind {
    const navigation = this.router.currentNavigation();
    const mark = (navigation?.extras.info as Partial<NavigationMark> | undefined)?.vl;
    if (mark === 'jump' || mark === 'back') return mark;
    if (navigation && navigation.trigger !== 'imperative') return 'pop';
    return navigation?.extras.replaceUrl ? 'replace' : 'push';
  }

  private runHandlers(trigger: BackTrigger): boolean {
    const fromChevron = trigger === 'chevron';
    if (fromChevron && this.platform.isIOS()) return false;
    return this.handlers()
      .toReversed()
      .some((handler) => (handler.chevron || !fromChevron) && handler.run());
  }

  private routeFallback(): string | null {
    const { back, params } = this.meta();
    const target = back === undefined ? null : fillBackPattern(back, params);
    return target !== null && this.leadsAway(target) ? target : null;
  }

  private publicFallback(): string | null {
    const { shell, screen, path } = this.meta();
    const target = shell === 'pub' ? PUBLIC_BACK_FALLBACKS[screen] : undefined;
    return target === undefined || target === path ? null : target;
  }

  private leadsAway(target: string): boolean {
    return pathOf(target) !== this.meta().path && this.reachable(target);
  }

  private reachable(url: string): boolean {
    if (this.auth.user()) return true;
    // Users on a protected page may open others, even while the session is still being looked up.
    if (isProtectedPath(url)) return isProtectedPath(this.meta().path);
    return !isProjectsListPath(url) || deviceHasProjects(this.storage);
  }

  /**
   * Opens `target`. If it is the previous page, goes back in the browser's history instead of navigating to it,
   * so that `stack` and the browser's history stay in sync.
   */
  private goBackTo(target: string): boolean {
    if (this.shorten(this.stack().at(-2) ?? '') === this.shorten(target)) return this.stepBackInHistory();
    void this.router.navigateByUrl(target, { replaceUrl: true, info: BACK_NAVIGATION });
    return true;
  }

  /** Goes back to the previous page, skipping all history entries of the current one. */
  private stepBackInHistory(): boolean {
    this.nextKind = 'pop';
    this.location.historyGo(-1 - stepCount(this.location));
    return true;
  }

  /** Returns the URL with at most `origins` nested values of `ORIGIN_PARAM`. */
  private shorten(url: string, origins = 0): string {
    const address = this.router.parseUrl(url);
    const { [ORIGIN_PARAM]: origin, ...query } = address.queryParams;
    if (origin && origins) query[ORIGIN_PARAM] = this.shorten(String(origin), origins - 1);
    address.queryParams = query;
    return this.router.serializeUrl(address);
  }

  private currentUrl(): string {
    return this.stack().at(-1) ?? this.router.url;
  }
}

/** Returns the start page of an area. */
export function shellRoot({ shell, params }: RouteMeta, isArtist: boolean): string {
  switch (shell) {
    case 'cli':
      return '/app/cerca';
    case 'art':
      return isArtist ? '/artista' : '/app/cerca';
    case 'std':
      return params['id'] ? `/studio/${encodeURIComponent(params['id'])}` : '/studio';
    case 'pub':
      return '/';
  }
}

/** Fills in the ":name" segments of a pattern. Returns null if a parameter is missing. */
export function fillBackPattern(pattern: string, params: Readonly<Record<string, string>>): string | null {
  const segments = pattern
    .split('/')
    .map((segment) =>
      segment.startsWith(':') ? encodeURIComponent(params[segment.slice(1)] ?? '') : segment,
    );
  return segments.includes('', 1) ? null : segments.join('/');
}
