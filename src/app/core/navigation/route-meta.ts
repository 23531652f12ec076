import { Injectable, TransferState, computed, inject, makeStateKey, signal } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { PlatformService } from '../device/platform.ts';
import type { RouteData } from './route-data.ts';

/** The current route: its data, parameters and URL. */
export interface RouteMeta extends RouteData {
  readonly params: Readonly<Record<string, string>>;
  readonly url: string;
  /** The URL without query and fragment. */
  readonly path: string;
}

export const EMPTY_ROUTE_META: RouteMeta = {
  screen: '',
  title: '',
  shell: 'pub',
  header: false,
  params: {},
  url: '/',
  path: '/',
};

export const ROUTE_META_TRANSFER_KEY = makeStateKey<RouteMeta>('vl.route-meta');

const NO_HEADER_SCREENS = new Set(['home', 'artisti', 'accedi', 'cerca', 'a-oggi', 's-oggi', 'inviato']);
const NO_TAB_SCREENS = new Set(['a-benvenuto', 's-scelta', 's-nuovo']);

/** The current route and which bars it shows. The app frame and back navigation depend on it. */
@Injectable({ providedIn: 'root' })
export class RouteMetaService {
  private readonly router = inject(Router);
  private readonly transfer = inject(TransferState);
  private readonly isServer = inject(PlatformService).isServer;

  private readonly current = signal(this.startingMeta());
  readonly meta = this.current.asReadonly();

  readonly shell = computed(() => this.meta().shell);
  readonly screen = computed(() => this.meta().screen);
  readonly hasHeader = computed(() => this.meta().header !== false && !NO_HEADER_SCREENS.has(this.screen()));
  readonly hasTabs = computed(
    () => this.shell() !== 'pub' && this.meta().tabs !== false && !NO_TAB_SCREENS.has(this.screen()),
  );

  constructor() {
    this.router.events.subscribe((event) => {
      if (event instanceof NavigationEnd) this.current.set(this.read());
    });
  }

  /** Starts with the route data of the server-rendered page, so that hydration shows the same frame. */
  private startingMeta(): RouteMeta {
    return this.router.navigated ? this.read() : this.transfer.get(ROUTE_META_TRANSFER_KEY, EMPTY_ROUTE_META);
  }

  private read(): RouteMeta {
    // The router copies the data and parameters of outer routes into the innermost one.
    let route = this.router.routerState.snapshot.root;
    while (route.firstChild) route = route.firstChild;
    const { url } = this.router;
    const place = { params: route.params, url, path: pathOf(url) };
    const meta: RouteMeta = { screen: '', title: '', shell: 'pub', ...route.data, ...place };
    if (this.isServer) this.transfer.set(ROUTE_META_TRANSFER_KEY, meta);
    return meta;
  }
}

/** Returns the URL without query and fragment. */
export function pathOf(url: string): string {
  return url.split(/[?#]/, 1)[0] || '/';
}
