import { Component } from '@angular/core';
import type { Route, Routes } from '@angular/router';
import { nativeHomeMatch } from './app/core/guards.ts';
import { ROUTES } from './app/core/routes.ts';
import { LoadingRow } from './app/ui/loading-row.ts';
import { Tr } from './app/ui/tr.ts';

/** Placeholder for a page that only the browser renders. The frame around the page is rendered on the server too. */
@Component({
  selector: 'vl-page-on-its-way',
  imports: [LoadingRow, Tr],
  template: `<vl-loading-row [label]="'Carico…' | tr" />`,
  host: { class: 'vl-page' },
})
class PageOnItsWay {}

/** Pages that depend on the signed-in user, whom only the browser knows. */
const SIGNED_IN_PATHS = [
  'app',
  'artista',
  'studio',
  'accedi/smista',
  'accedi/altro-account',
  'admin/rivendicazioni',
  'admin/preregistrazioni',
];

/**
 * The first page that most visitors see. The server renders it, because it is the same for all new visitors.
 */
const FIRST_PAGE = 'progetti/brief';

/**
 * Leaves out the start page of the native app. Otherwise, the public pages would preload its scripts instead of their
 * own.
 */
export const SERVER_ROUTES: Routes = ROUTES.filter(
  ({ canMatch }) => !canMatch?.includes(nativeHomeMatch),
).map((route) => (SIGNED_IN_PATHS.includes(route.path ?? '') ? onItsWay(route) : route));

function onItsWay(route: Route): Route {
  if (route.redirectTo !== undefined || route.path === FIRST_PAGE) return route;
  const open = { ...route, canActivate: [], canActivateChild: [], canDeactivate: [] };
  return route.children?.length
    ? { ...open, children: route.children.map(onItsWay) }
    : { ...open, children: undefined, loadComponent: () => PageOnItsWay };
}
