/** What frames a page: the public site, or the client, artist or studio area. */
export type Shell = 'pub' | 'cli' | 'art' | 'std';

/** What a page of the client area asks of its visitor. */
export type ClientAccess = 'anon' | 'token' | 'projects' | 'account' | 'alertLink';

/** The permission that a studio page asks of the member who opens it. */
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

/** What the frame, the guards and back navigation know of a route. */
export interface RouteData {
  readonly screen: string;
  /** Italian source text. */
  readonly title: string;
  readonly shell: Shell;
  /** The label of the tab that is marked while the page is shown. */
  readonly tab?: string;
  readonly header?: boolean;
  readonly tabs?: boolean;
  readonly footer?: boolean;
  /** A public page without the site's header and footer. */
  readonly bare?: boolean;
  readonly narrow?: boolean;
  /** Where the back button leads when nothing better is known; ":name" stands for a route parameter. */
  readonly back?: string;
  /** The screens that strangers go on to from here: their pages are fetched ahead. */
  readonly leadsTo?: readonly string[];
  /** The page stays when a parameter of its address changes. */
  readonly staysOpen?: boolean;
  /** A page in the public frame that isn't for the public: no search engine lists it. */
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
