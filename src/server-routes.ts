import { Component } from '@angular/core';
import type { Route, Routes } from '@angular/router';
import { nativeHomeMatch } from './app/core/guards.ts';
import { ROUTES } from './app/core/routes.ts';
import { LoadingRow } from './app/ui/loading-row.ts';
import { Tr } from './app/ui/tr.ts';

/** Keeps the place of a page that the browser draws, within the frame that both draw alike. */
@Component({
  selector: 'vl-page-on-its-way',
  imports: [LoadingRow, Tr],
  template: `<vl-loading-row [label]="'Carico…' | tr" />`,
  host: { class: 'vl-page' },
})
class PageOnItsWay {}

/** Their pages need to know who is signed in, which only the browser can find out. */
const SIGNED_IN_PATHS = [
  'app',
  'artista',
  'studio',
  'accedi/smista',
  'accedi/altro-account',
  'admin/rivendicazioni',
  'admin/preregistrazioni',
];

/** What most people see first, and the same for all who come for the first time. */
const FIRST_PAGE = 'progetti/brief';

/** Without the native shell's own start page: the site's pages would announce its scripts in place of theirs. */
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
