import { Location } from '@angular/common';
import { inject } from '@angular/core';
import {
  type ActivatedRouteSnapshot,
  type CanActivateChildFn,
  type CanActivateFn,
  type CanDeactivateFn,
  type CanMatchFn,
  Router,
  type RouterStateSnapshot,
  type UrlTree,
} from '@angular/router';
import {
  deviceHasProjects,
  gateAllows,
  isProjectsListPath,
  isProtectedPath,
} from './navigation/access-rules.ts';
import { PlatformService } from './device/platform.ts';
import { RETURN_PARAM, returnParamOf } from './session/return-paths.ts';
import type { RouteData } from './navigation/route-data.ts';
import { pathOf } from './navigation/route-meta.ts';
import { AuthService } from './session/auth.ts';
import { projectTokens } from './session/project-tokens.ts';
import { stepCount } from './navigation/step-count.ts';
import { StorageService } from './device/storage.ts';

/**
 * Key in the history state of pages that were opened by a secret link: a sent project, or the alerts of an
 * email address. Its value is the id of the account that opened the page or, for visitors,
 * `AuthService.person`. The link works for everybody who has it, but after a sign-out the back button must
 * not lead the next user to the page.
 */
const OPENER_KEY = 'vlOpener';

export const nativeHomeMatch: CanMatchFn = () => inject(PlatformService).isNative();

export const nativeHomeGuard: CanActivateFn = async () => {
  const router = inject(Router);
  const auth = inject(AuthService);
  return (await auth.restore()) ? router.parseUrl(await auth.landingUrl()) : true;
};

/** Redirects signed-in users away from the sign-in page. */
export const loginPageGuard: CanActivateFn = async (route) => {
  const router = inject(Router);
  const auth = inject(AuthService);
  if (inject(PlatformService).isServer) return true;
  const user = await auth.restore();
  if (!user) return true;
  // Signed-in users who want to register as an artist create the artist page in their account.
  const newArtist = route.queryParams['registrati'] === 'artista' && !user.artistSlug;
  return router.parseUrl(await auth.landingUrl({ ritorno: returnParamOf(route.queryParams), newArtist }));
};

/** Requires an account for pages outside the client, artist and studio areas. */
export const accountGuard: CanActivateFn = async (_route, state) => {
  const router = inject(Router);
  const auth = inject(AuthService);
  if (inject(PlatformService).isServer) return true;
  return (await auth.findAccount()) !== null || loginRedirect(router, state);
};

/** For the route to which a Google sign-in returns. Loads the session and redirects to the user's start page. */
export const signInDispatchGuard: CanActivateFn = async (route) => {
  const router = inject(Router);
  const auth = inject(AuthService);
  if (inject(PlatformService).isServer) return router.parseUrl('/accedi');
  const ritorno = returnParamOf(route.queryParams);
  if (await auth.refreshSession()) return router.parseUrl(await auth.landingUrl({ ritorno }));
  return router.createUrlTree(['/accedi'], { queryParams: { [RETURN_PARAM]: ritorno } });
};

/**
 * Redirects artists out of the client area, except from pages that their emails link to. Requires an account
 * only for pages that need one.
 */
export const clientAreaGuard: CanActivateChildFn = async (route, state) => {
  const router = inject(Router);
  const auth = inject(AuthService);
  const storage = inject(StorageService);
  const extras = router.currentNavigation()?.extras;
  const opener: unknown = extras?.state?.[OPENER_KEY];
  const isAccount = typeof opener === 'string';
  // After signing out of a Google session, nothing on the device shows that there was one. `findAccount` asks
  // the server.
  const visitor = await (isAccount ? auth.findAccount() : auth.restore());
  // If the session can still be refreshed, the server hasn't responded, and the user may still be signed in.
  const hasLeft = visitor ? visitor.id !== opener : !auth.mayRefresh();
  // Anyone who uses the device can open the projects in its list.
  const isListed = projectTokens(storage).includes(route.paramMap.get('token') ?? '');
  if (isAccount ? hasLeft : Number(opener) < auth.person() && !isListed) {
    return loginRedirect(router, { url: hasAlertLink(route) ? '/app/avvisi' : '/app/progetti' });
  }
  const hasKey =
    dataOf(route).access === 'token' || route.queryParamMap.has('progetto') || hasAlertLink(route);
  if (extras && hasKey) {
    extras.state = { ...extras.state, [OPENER_KEY]: visitor?.id ?? auth.person() };
  }
  const isOpen = opensWithoutAccount(route, storage);
  const user = isOpen ? visitor : await auth.findAccount();
  if (user?.artistSlug && !opensToArtists(route)) {
    return dataOf(route).screen === 'brief' ? wrongAccount(router, state) : router.parseUrl('/artista');
  }
  return isOpen || user !== null || loginRedirect(router, state);
};

/**
 * Makes the back button on the confirmation page open the projects instead of the brief that has just been
 * sent. The projects replace the first step of the brief in the history, so that going back once more skips
 * the brief.
 */
export const sentPageGuard: CanDeactivateFn<unknown> = (_page, _route, _state, next) => {
  const router = inject(Router);
  const location = inject(Location);
  const goesBack = router.currentNavigation()?.trigger === 'popstate';
  const path = pathOf(next.url);
  const isResults = path === '/app/risultati';
  if (!goesBack || !(isResults || path === '/app/progetti/brief')) return true;
  const before = stepCount(location) + (isResults ? 1 : 0);
  if (before === 0) return router.parseUrl('/app/progetti');
  location.historyGo(-before);
  return false;
};

/** Requires an artist who has completed the onboarding. The onboarding itself is open to all signed-in users. */
export const artistAreaGuard: CanActivateChildFn = async (route, state) => {
  const router = inject(Router);
  const auth = inject(AuthService);
  const user = await auth.findAccount();
  if (!user) return loginRedirect(router, state);

  const isArtist = Boolean(user.artistSlug);
  if (dataOf(route).screen === 'a-benvenuto') {
    return isArtist && user.artistOnboarded === true ? router.parseUrl('/artista') : true;
  }
  if (!isArtist) {
    // Links to a single request or day come from emails, and are often opened while another user is signed in.
    const isMailed = route.paramMap.has('id') || route.queryParamMap.keys.length > 0;
    return isMailed ? wrongAccount(router, state) : router.parseUrl(await auth.landingUrl());
  }
  return user.artistOnboarded === false ? router.parseUrl('/artista/benvenuto') : true;
};

/** Requires a member of the studio in the URL, with the permission for the page. */
export const studioAreaGuard: CanActivateChildFn = async (route, state) => {
  const router = inject(Router);
  const auth = inject(AuthService);
  if (!(await auth.findAccount())) return loginRedirect(router, state);

  const id = route.paramMap.get('id');
  if (id === null) return true;
  const isThisStudio = (studio: { id: string }) => studio.id === id;
  // Reload the list if the studio is missing: the user may have created or joined it a moment ago.
  const membership =
    (await auth.loadStudios()).find(isThisStudio) ?? (await auth.loadStudios(true)).find(isThisStudio);
  if (!membership) return router.parseUrl('/studio');
  return gateAllows(membership.permissions, dataOf(route).gate) || router.createUrlTree(['/studio', id]);
};

/**
 * Redirects to the sign-in page when the session ends elsewhere and the page needs an account. A page that
 * the user opened by a secret link closes too, unless the session has only expired.
 */
export function redirectWhenSessionEnds(): void {
  const router = inject(Router);
  const location = inject(Location);
  const auth = inject(AuthService);
  auth.ended.subscribe((hasLeft) => {
    const { url } = router;
    const needsAccount = isProtectedPath(url) || isProjectsListPath(url);
    const opener = (location.getState() as Readonly<Record<string, unknown>> | null)?.[OPENER_KEY];
    const isLeft = hasLeft && typeof opener === 'string';
    // Don't return to the secret link, because another user may sign in next.
    const back = isLeft ? { url: needsAccount ? pathOf(url) : '/app/progetti' } : router;
    if (needsAccount || isLeft) void router.navigateByUrl(loginRedirect(router, back), { replaceUrl: true });
  });
}

function opensWithoutAccount(route: ActivatedRouteSnapshot, storage: StorageService): boolean {
  switch (dataOf(route).access) {
    case undefined:
    case 'anon':
    case 'token':
      return true;
    case 'projects':
      return deviceHasProjects(storage);
    case 'alertLink':
      return hasAlertLink(route);
    case 'account':
      return false;
  }
}

/**
 * Whether artists can open this page of the client area. Those who used to be clients still need the pages
 * that their emails link to: sent projects, appointments and alerts.
 */
function opensToArtists(route: ActivatedRouteSnapshot): boolean {
  const { access, screen } = dataOf(route);
  return access === 'token' || screen === 'appuntamenti' || hasAlertLink(route);
}

/** Whether the URL is a link from an alert email. */
function hasAlertLink(route: ActivatedRouteSnapshot): boolean {
  const query = route.queryParamMap;
  return dataOf(route).access === 'alertLink' && Boolean(query.get('email') && query.get('t'));
}

/** Redirects to the sign-in page, which returns to `url` afterwards. */
function loginRedirect(router: Router, { url }: Pick<RouterStateSnapshot, 'url'>): UrlTree {
  return router.createUrlTree(['/accedi'], { queryParams: { [RETURN_PARAM]: url } });
}

/** Redirects to a page that explains that this account can't open `url`. */
function wrongAccount(router: Router, { url }: RouterStateSnapshot): UrlTree {
  return router.createUrlTree(['/accedi/altro-account'], { queryParams: { [RETURN_PARAM]: url } });
}

function dataOf(route: ActivatedRouteSnapshot): Partial<RouteData> {
  return route.data;
}
