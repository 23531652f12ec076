/**
 * The area to which a page belongs: the public site, or the client, artist or studio area. It determines the
 * header and navigation around the page.
 */
export type Shell = 'pub' | 'cli' | 'art' | 'std';

/**
 * The requirement for opening a page of the client area: none (`anon`), a project's token in the URL, a project
 * on this device, an account, or a link from an alert email.
 */
export type ClientAccess = 'anon' | 'token' | 'projects' | 'account' | 'alertLink';

/** The permission that a member needs to open a studio page. */
export type StudioGate =
  | 'requests'
  | 'calendar'
  | 'hub'
  | 'team'
  | 'stations'
  | 'guests'
  | 'banco'
  | 'consensi'
  | 'profile'
  | 'settings';

/** Route data for the app frame, the guards and back navigation. */
export interface RouteData {
  readonly screen: string;
  /** Italian source text. */
  readonly title: string;
  readonly shell: Shell;
  /** Label of the tab that is highlighted on this page. */
  readonly tab?: string;
  readonly header?: boolean;
  readonly tabs?: boolean;
  readonly footer?: boolean;
  /** A public page without the site's header and footer. */
  readonly bare?: boolean;
  readonly narrow?: boolean;
  /**
   * Target of the back button, unless the URL names the page from which this one was opened. ":name" stands for
   * a route parameter.
   */
  readonly back?: string;
  /** Screens that visitors usually open next. They are preloaded. */
  readonly leadsTo?: readonly string[];
  /** Keeps the component when a route parameter changes, instead of creating a new one. */
  readonly staysOpen?: boolean;
  /** A page for Vellora's staff in the public frame. Search engines must not index it. */
  readonly staff?: boolean;
  readonly access?: ClientAccess;
  readonly gate?: StudioGate;
  readonly facet?: 'style' | 'city';
  readonly doc?: 'privacy' | 'terms';
}

export type RouteExtras = Omit<RouteData, 'screen' | 'title' | 'shell' | 'tab'>;

export const STUDIO_HUB_PATH = '/studio/:id/studio';

export function publicRouteData(screen: string, title: string, extras: RouteExtras = {}): RouteData {
  return { screen, title, shell: 'pub', ...extras };
}

export function clientRouteData(
  screen: string,
  title: string,
  tab?: string,
  extras: RouteExtras = {},
): RouteData {
  return { screen, title, shell: 'cli', ...(tab && { tab }), access: 'anon', ...extras };
}

export function artistRouteData(
  screen: string,
  title: string,
  tab?: string,
  extras: RouteExtras = {},
): RouteData {
  return { screen, title, shell: 'art', ...(tab && { tab }), ...extras };
}

export function studioRouteData(
  screen: string,
  title: string,
  tab?: string,
  extras: RouteExtras = {},
): RouteData {
  return { screen, title, shell: 'std', ...(tab && { tab }), ...extras };
}
