import { Component } from '@angular/core';
import { type Routes, provideRouter, withComponentInputBinding, withRouterConfig } from '@angular/router';
import type { User } from '../../../../contract/auth.ts';
import { STORAGE_KEYS } from '../device/storage.ts';
import { ROUTES } from '../routes.ts';
import { FakeServer } from './fake-server.ts';

@Component({ template: '' })
class BlankPage {}

/**
 * Test providers with the app's routes and guards, but blank pages. `user` is signed in, or nobody if it is
 * null. Each of `studioLists` is one response to `GET /studios/mine`, in order.
 */
export function fakeVisit(user: Partial<User> | null, ...studioLists: object[][]) {
  if (user) localStorage.setItem(STORAGE_KEYS.greeted, '1');
  const server = new FakeServer()
    .on('GET /auth/session', { user, refreshable: false })
    .on('POST /auth/refresh', 401)
    .on('GET /studios/mine', ...studioLists.map((studios) => ({ studios })));
  const router = provideRouter(
    withoutPages(ROUTES),
    withComponentInputBinding(),
    withRouterConfig({ paramsInheritanceStrategy: 'always' }),
  );
  return [server.providers, router];
}

function withoutPages(routes: Routes): Routes {
  return routes.map(({ loadComponent, children, ...route }) => ({
    ...route,
    ...(loadComponent && { component: BlankPage }),
    ...(children && { children: withoutPages(children) }),
  }));
}
