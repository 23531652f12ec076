import { bootstrapApplication } from '@angular/platform-browser';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { appProviders } from './app-providers.ts';
import { AppRoot } from './app-root.ts';
import { FakeServer } from './testing/fake-server.ts';

beforeEach(() => {
  document.body.innerHTML = '<app-root></app-root>';
  localStorage.setItem('vellora.locale', 'en');
  localStorage.setItem('vellora.greeted', '1');
  history.replaceState(null, '', '/app/account');
});
afterEach(() => {
  vi.unstubAllGlobals();
  localStorage.clear();
  history.replaceState(null, '', '/');
});

it('loads translations and session in parallel, and renders the first page after both', async () => {
  const session = Promise.withResolvers<unknown>();
  const language = Promise.withResolvers<Response>();
  const fetchFile = vi.fn(() => language.promise.then((answer) => answer.clone()));
  vi.stubGlobal('fetch', fetchFile);
  const server = new FakeServer()
    .on('GET /auth/session', session.promise)
    .on('GET /studios/mine', { studios: [] });

  const started = bootstrapApplication(AppRoot, {
    providers: [appProviders({ blockingNavigation: true }), server.providers],
  });
  await vi.waitFor(() => {
    expect(fetchFile).toHaveBeenCalled();
    expect(server.calls).toContain('GET /auth/session');
  });

  const isShown = () => document.querySelector('vl-app-frame') !== null;
  const settle = () => new Promise((resolve) => setTimeout(resolve, 20));
  language.resolve(Response.json({ Account: 'My account' }));
  await settle();
  expect(isShown()).toBe(false);

  session.resolve({ user: { id: 'c1', artistSlug: null }, refreshable: false });
  const application = await started;
  await application.whenStable();
  expect(isShown()).toBe(true);
  expect(document.title).toBe('My account · Vellora');
  expect(document.querySelector('meta[name="robots"]')?.getAttribute('content')).toBe('noindex, nofollow');
  application.destroy();
  // The timeout is long because the page's bundle contains all pages of its area.
}, 20_000);
