import { Injectable, TransferState, computed, inject, makeStateKey, signal } from '@angular/core';
import { type ActivatedRouteSnapshot, NavigationEnd, Router } from '@angular/router';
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
    const meta = readRouteMeta(this.router.routerState.snapshot.root, this.router.url);
    if (this.isServer) this.transfer.set(ROUTE_META_TRANSFER_KEY, meta);
    return meta;
  }
}

/** Merges the data and parameters of all levels of the route. Deeper levels win. */
function readRouteMeta(root: ActivatedRouteSnapshot, routerUrl: string): RouteMeta {
  const data: Partial<Record<keyof RouteData, unknown>> = {};
  const params: Record<string, string> = {};
  for (let route: ActivatedRouteSnapshot | null = root; route; route = route.firstChild) {
    Object.assign(data, route.data);
    for (const [name, value] of Object.entries(route.params)) params[name] = value ?? '';
  }
  const url = routerUrl || '/';
  return {
    ...(data as Partial<RouteData>),
    screen: typeof data.screen === 'string' ? data.screen : '',
    title: typeof data.title === 'string' ? data.title : '',
    shell: (data.shell as RouteData['shell'] | undefined) ?? 'pub',
    params,
    url,
    path: pathOf(url),
  };
}

/** Returns the URL without query and fragment. */
export function pathOf(url: string): string {
  return url.split(/[?#]/, 1)[0] || '/';
}
