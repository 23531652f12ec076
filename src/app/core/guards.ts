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
import { deviceHasProjects, gateAllows, isProjectsListPath, isProtectedPath } from './access-rules.ts';
import { PlatformService } from './platform.ts';
import { RETURN_PARAM, returnParamOf } from './navigation/return-paths.ts';
import type { ClientAccess, RouteData } from './route-data.ts';
import { pathOf } from './route-meta.ts';
import { AuthService } from './session/auth.ts';
import { projectKeys } from './session/project-keys.ts';
import { stepCount } from './navigation/step-count.ts';
import { StorageService } from './storage.ts';

/**
 * In the state of an entry of the history: the account that opened a sent project or a mail's alerts there, or else whose
 * page it was (`AuthService.person`): a guest may have signed in since. Their link is open to whoever has it, but the way
 * back after a sign-out leads nobody else into them.
 */
const OPENER_KEY = 'vlOpener';

export const nativeHomeMatch: CanMatchFn = () => inject(PlatformService).isNative();

export const nativeHomeGuard: CanActivateFn = async () => {
  const router = inject(Router);
  const auth = inject(AuthService);
  return (await auth.restore()) ? router.parseUrl(await auth.landingUrl()) : true;
};

/** Whoever is signed in has no business on the sign-in page. */
export const loginPageGuard: CanActivateFn = async (route) => {
  const router = inject(Router);
  const auth = inject(AuthService);
  if (inject(PlatformService).isServer) return true;
  const user = await auth.restore();
  if (!user) return true;
  // Who has an account already becomes an artist in it.
  const newArtist = route.queryParams['registrati'] === 'artista' && !user.artistSlug;
  return router.parseUrl(await auth.landingUrl({ ritorno: returnParamOf(route.queryParams), newArtist }));
};

/** For a page outside the areas that needs an account all the same. */
export const accountGuard: CanActivateFn = async (_route, state) => {
  const router = inject(Router);
  const auth = inject(AuthService);
  if (inject(PlatformService).isServer) return true;
  return (await auth.findAccount()) !== null || loginRedirect(router, state);
};

/** Where a sign-in that happened elsewhere comes back to: it only sends on. */
export const signInDispatchGuard: CanActivateFn = async (route) => {
  const router = inject(Router);
  const auth = inject(AuthService);
  if (inject(PlatformService).isServer) return router.parseUrl('/accedi');
  const ritorno = returnParamOf(route.queryParams);
  if (await auth.refreshSession()) return router.parseUrl(await auth.landingUrl({ ritorno }));
  return router.createUrlTree(['/accedi'], { queryParams: { [RETURN_PARAM]: ritorno } });
};

/**
 * Keeps artists out of the client area but for the links in their mails, and asks for an account only where a page
 * needs one.
 */
export const clientAreaGuard: CanActivateChildFn = async (route, state) => {
  const router = inject(Router);
  const auth = inject(AuthService);
  const storage = inject(StorageService);
  const extras = router.currentNavigation()?.extras;
  const opener: unknown = extras?.state?.[OPENER_KEY];
  const isAccount = typeof opener === 'string';
  // A device that Google signed in remembers nothing of it after the sign-out: the server knows.
  const visitor = await (isAccount ? auth.findAccount() : auth.restore());
  // Without an answer nobody knows whether the session is over.
  const hasLeft = visitor ? visitor.id !== opener : !auth.mayRefresh();
  // The list opens it to whoever holds the device.
  const isListed = projectKeys(storage).includes(route.paramMap.get('token') ?? '');
  if (isAccount ? hasLeft : Number(opener) < auth.person() && !isListed) {
    return loginRedirect(router, { url: hasAlertLink(route) ? '/app/avvisi' : '/app/progetti' });
  }
  const hasKey =
    dataOf(route).access === 'token' || route.queryParamMap.has('progetto') || hasAlertLink(route);
  if (extras && hasKey) {
    extras.state = { ...extras.state, [OPENER_KEY]: visitor?.id ?? auth.person() };
  }
  const isOpen = opensWithoutAccount(dataOf(route).access, route, storage);
  const user = isOpen ? visitor : await auth.findAccount();
  if (user?.artistSlug && !opensToArtists(route)) {
    return dataOf(route).screen === 'brief' ? wrongAccount(router, state) : router.parseUrl('/artista');
  }
  return isOpen || user !== null || loginRedirect(router, state);
};

/**
 * Going back from the confirmation leads to the projects, not to the brief that has just been sent. They take the
 * place of its first question, so that the way back from there leaves all of it behind.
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

/** Wants an artist who has finished the first steps; those steps themselves are open to any signed-in user. */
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
    // A link to one request or one day is somebody's, and often opened where somebody else is signed in.
    const isMailed = route.paramMap.has('id') || route.queryParamMap.keys.length > 0;
    return isMailed ? wrongAccount(router, state) : router.parseUrl(await auth.landingUrl());
  }
  return user.artistOnboarded === false ? router.parseUrl('/artista/benvenuto') : true;
};

/** Wants a member of the studio in the address, with the permission that the page asks for. */
export const studioAreaGuard: CanActivateChildFn = async (route, state) => {
  const router = inject(Router);
  const auth = inject(AuthService);
  if (!(await auth.findAccount())) return loginRedirect(router, state);

  const id = route.paramMap.get('id');
  if (id === null) return true;
  const isThisStudio = (studio: { id: string }) => studio.id === id;
  // The list may be older than a studio that was created or joined a moment ago.
  const membership =
    (await auth.loadStudios()).find(isThisStudio) ?? (await auth.loadStudios(true)).find(isThisStudio);
  if (!membership) return router.parseUrl('/studio');
  return gateAllows(membership.permissions, dataOf(route).gate) || router.createUrlTree(['/studio', id]);
};

/**
 * A page that only an account opens gives way to the sign-in when its session ends elsewhere. So does what an account has
 * opened by a link, unless its session has only run out.
 */
export function leaveWithSession(): void {
  const router = inject(Router);
  const location = inject(Location);
  const auth = inject(AuthService);
  auth.ended.subscribe((hasLeft) => {
    const { url } = router;
    const needsAccount = isProtectedPath(url) || isProjectsListPath(url);
    const opener = (location.getState() as Readonly<Record<string, unknown>> | null)?.[OPENER_KEY];
    const isLeft = hasLeft && typeof opener === 'string';
    // The link isn't for whoever signs in next.
    const back = isLeft ? { url: needsAccount ? pathOf(url) : '/app/progetti' } : router;
    if (needsAccount || isLeft) void router.navigateByUrl(loginRedirect(router, back), { replaceUrl: true });
  });
}

function opensWithoutAccount(
  access: ClientAccess = 'anon',
  route: ActivatedRouteSnapshot,
  storage: StorageService,
): boolean {
  switch (access) {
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
 * Whoever has been a client before must be able to follow a project that was sent and what was agreed on, and to end an
 * alert, from the links in their mails.
 */
function opensToArtists(route: ActivatedRouteSnapshot): boolean {
  const { access, screen } = dataOf(route);
  return access === 'token' || screen === 'appuntamenti' || hasAlertLink(route);
}

/** Whether the address is one that the mail of an alert leads to. */
function hasAlertLink(route: ActivatedRouteSnapshot): boolean {
  const query = route.queryParamMap;
  return dataOf(route).access === 'alertLink' && Boolean(query.get('email') && query.get('t'));
}

/** The sign-in page, which leads back to the refused address. */
function loginRedirect(router: Router, { url }: Pick<RouterStateSnapshot, 'url'>): UrlTree {
  return router.createUrlTree(['/accedi'], { queryParams: { [RETURN_PARAM]: url } });
}

/** Says who is signed in instead of leading away without a word. */
function wrongAccount(router: Router, { url }: RouterStateSnapshot): UrlTree {
  return router.createUrlTree(['/accedi/altro-account'], { queryParams: { [RETURN_PARAM]: url } });
}

function dataOf(route: ActivatedRouteSnapshot): Partial<RouteData> {
  return route.data;
}
