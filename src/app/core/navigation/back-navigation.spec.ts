import { Location } from '@angular/common';
import { provideLocationMocks } from '@angular/common/testing';
import { TransferState } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { BACK_NAVIGATION, BackNavigationService, fillBackPattern } from './back-navigation.ts';
import { fakeVisit } from '../testing/fake-visit.ts';
import { fakePhone } from '../testing/fake-phone.ts';
import { EMPTY_ROUTE_META, ROUTE_META_TRANSFER_KEY } from './route-meta.ts';
import { AuthService } from '../session/auth.ts';

const CLIENT = { id: 'c1', artistSlug: null };

/** Opens the app at the first URL, and then follows links to the others. */
async function visit(user: object | null, first: string, ...links: string[]) {
  TestBed.configureTestingModule({ providers: [fakeVisit(user, []), provideLocationMocks()] });
  const navigation = TestBed.inject(BackNavigationService);
  const router = TestBed.inject(Router);
  await TestBed.inject(AuthService).restore();
  router.initialNavigation();
  await router.navigateByUrl(first, { replaceUrl: true });
  for (const link of links) await router.navigateByUrl(link);
  /** Goes back once and returns the new URL, or null if there is nowhere to go. */
  const back = async (...trigger: Parameters<BackNavigationService['back']>) => {
    const before = router.url;
    if (!navigation.back(...trigger)) return null;
    await vi.waitFor(() => expect(router.url).not.toBe(before));
    return router.url;
  };
  return { navigation, router, back };
}

beforeEach(() => localStorage.clear());
afterEach(() => vi.unstubAllGlobals());

describe('the back button', () => {
  it.each([
    ['the previous page', CLIENT, ['/artisti', '/funzioni'], '/artisti'],
    [
      'the origin that a link names',
      CLIENT,
      ['/demo', '/artisti/x?da=%2Fstile%2Fblackwork'],
      '/stile/blackwork',
    ],
    ['the parent page, with its parameters filled in', null, ['/app/progetti/abc/xyz'], '/app/progetti/abc'],
    ['the directory if an artist’s page was opened directly', null, ['/artisti/x'], '/artisti'],
    ['the root of the public site', null, ['/artisti'], '/'],
    ['the root of the client area', CLIENT, ['/app/progetti'], '/app/cerca'],
    [
      'the previous page if the origin is the page itself',
      CLIENT,
      ['/artisti', '/artisti/x?da=%2Fartisti%2Fx'],
      '/artisti',
    ],
    [
      'the previous page if the origin needs a sign-in',
      null,
      ['/artisti', '/artisti/x?da=%2Fapp%2Faccount'],
      '/artisti',
    ],
    [
      'the parent page if the origin is outside the app',
      null,
      ['/artisti/x?da=https%3A%2F%2Fevil.example'],
      '/artisti',
    ],
    ['the parent page if the previous one is a sign-in page', CLIENT, ['/accedi/recupera', '/artisti'], '/'],
  ])('leads to %s', async (_, user, [first, ...links], expected) => {
    const { back } = await visit(user, first, ...links);
    expect(await back()).toBe(expected);
  });

  it('is shown on a server-rendered page before the session has been looked up', () => {
    TestBed.configureTestingModule({ providers: [fakeVisit(null)] });
    const [url, back] = ['/artista/wanted', '/artista/profilo'];
    TestBed.inject(TransferState).set(ROUTE_META_TRANSFER_KEY, { ...EMPTY_ROUTE_META, url, path: url, back });
    expect(TestBed.inject(BackNavigationService).canBack()).toBe(true);
  });

  it('leads nowhere from the start page of an area without a previous page', async () => {
    const { back, navigation } = await visit(CLIENT, '/app/cerca');
    expect(navigation.canBack()).toBe(false);
    expect(await back()).toBeNull();
  });

  it('finds all previous pages, although the URL names only the last two', async () => {
    const { navigation, router, back } = await visit(CLIENT, '/app/risultati');
    const lengths = [];
    for (let time = 0; time < 5; time++) {
      for (const page of ['/artisti/x', '/studi/y']) {
        await router.navigate([page], { queryParams: navigation.from() });
      }
      lengths.push(router.url.length);
    }
    expect(lengths.at(-1)).toBe(lengths[1]);
    for (let step = 0; step < 9; step++) await back();
    expect(router.url).toBe('/artisti/x?da=%2Fapp%2Frisultati');
    expect(await back()).toBe('/app/risultati');
  });

  it.each(['/app/progetti/k1', '/app/avvisi?email=a@example.org&t=k1'])(
    'leads back to %s, whose secret token isn’t copied into the next URL',
    async (url) => {
      const { navigation, router, back } = await visit(CLIENT, '/app/cerca', url);
      await router.navigate(['/artisti/x'], { queryParams: navigation.from() });
      expect(router.url).toBe('/artisti/x');
      expect(await back()).toBe(url);
    },
  );

  it('leads to the list of projects only if the device has some', async () => {
    const { navigation } = await visit(null, '/artisti/x?da=%2Fapp%2Fprogetti');
    expect(navigation.origin()).toBeNull();
    localStorage.setItem('vellora.project.tokens', '["t1"]');
    expect(navigation.origin()).toBe('/app/progetti');
  });

  it('stays in sync with the browser’s history', async () => {
    const { navigation, router, back } = await visit(CLIENT, '/demo', '/artisti', '/artisti/x', '/funzioni');
    expect(await back()).toBe('/artisti/x');
    expect(navigation.previous()).toBe('/artisti');

    TestBed.inject(Location).back();
    await vi.waitFor(() => expect(router.url).toBe('/artisti'));
    expect(navigation.previous()).toBe('/demo');

    await router.navigateByUrl('/scarica', { replaceUrl: true, info: BACK_NAVIGATION });
    expect(navigation.previous()).toBe('/demo');
  });

  it.each([
    ['steps back if the previous entry is the parent page', '/app/cerca', 'forward', '/app/walk-in'],
    ['replaces the current entry with the parent page otherwise', '/demo', 'back', '/demo'],
  ] as const)('works with the browser’s history: %s', async (_, before, move, expected) => {
    const { router, back } = await visit(CLIENT, before, '/app/walk-in');
    expect(await back()).toBe('/app/cerca');
    TestBed.inject(Location)[move]();
    await vi.waitFor(() => expect(router.url).toBe(expected));
  });
});

describe('a jump to another section', () => {
  it('clears the back history', async () => {
    const { navigation, router } = await visit(CLIENT, '/app/cerca', '/app/flash');
    navigation.markJump();
    await router.navigateByUrl('/app/progetti');
    expect(navigation.previous()).toBeNull();
  });

  it('isn’t carried over to a later navigation if the click had no effect', async () => {
    const { navigation, router } = await visit(CLIENT, '/app/cerca');
    navigation.markJump();
    await new Promise((resolve) => setTimeout(resolve));
    await router.navigateByUrl('/app/progetti');
    expect(navigation.previous()).toBe('/app/cerca');
  });
});

describe('the handlers of a page', () => {
  it('run newest first, and some only for the phone’s hardware back button', async () => {
    const { navigation } = await visit(CLIENT, '/app/cerca');
    const undone: string[] = [];
    const undo = (name: string, taken: boolean) => () => undone.push(name) > 0 && taken;
    navigation.register(undo('first', true));
    navigation.register(undo('passes on', false));
    const remove = navigation.register(undo('phone only', true), { chevron: false });

    expect(navigation.canBack()).toBe(true);
    navigation.back();
    navigation.back('hardware');
    remove();
    navigation.back('hardware');
    expect(undone).toEqual(['passes on', 'first', 'phone only', 'passes on', 'first']);
  });

  it('are skipped by the header’s back button on an iPhone', async () => {
    TestBed.configureTestingModule({ providers: [fakePhone('ios').providers] });
    const { navigation, back } = await visit(null, '/artisti', '/funzioni');
    navigation.register(() => true);
    expect(await back()).toBe('/artisti');
  });
});

it('fills in a route pattern only if no parameter is missing', () => {
  expect(fillBackPattern('/studio/:id/team', { id: 'a/b' })).toBe('/studio/a%2Fb/team');
  expect(fillBackPattern('/studio/:id/team', { id: '' })).toBeNull();
});
