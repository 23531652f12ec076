import { Location } from '@angular/common';
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { AuthResponse, User } from '../../../contract/auth.ts';
import { redirectWhenSessionEnds } from './guards.ts';
import { RouteMetaService } from './navigation/route-meta.ts';
import { AuthService } from './session/auth.ts';
import { fakeVisit } from './testing/fake-visit.ts';

const CLIENT: Partial<User> = { id: 'c1', artistSlug: null };
const ARTIST: Partial<User> = { id: 'a1', artistSlug: 'anna', artistOnboarded: true };
const NEW_ARTIST: Partial<User> = { ...ARTIST, artistOnboarded: false };
const STUDIO = { id: 's1', name: 'Nero', role: 'OWNER' };
const OWN_CHAIR = { ...STUDIO, role: 'ARTIST' };

/** Opens a URL and returns the route that is shown in the end. */
async function open(url: string, user: Partial<User> | null, ...studioLists: object[][]) {
  TestBed.configureTestingModule({ providers: [fakeVisit(user, ...studioLists)] });
  const route = TestBed.inject(RouteMetaService);
  await TestBed.inject(Router).navigateByUrl(url);
  return route.meta();
}

beforeEach(() => localStorage.clear());

describe('the route table', () => {
  it.each([
    ['/', null, 'preregistrazione', 'pub'],
    ['/stile/blackwork', null, 'artisti', 'pub'],
    ['/artisti/anna', null, 'artista', 'pub'],
    ['/app/progetti/brief', null, 'brief', 'cli'],
    ['/app/progetti/abc/anna', null, 'thread', 'cli'],
    ['/artista/impostazioni/avvisi', ARTIST, 'a-impostazioni', 'art'],
    ['/studio/nuovo', CLIENT, 's-nuovo', 'std'],
    ['/studio/s1/team/m1', CLIENT, 's-membro', 'std'],
    ['/admin', null, '404', 'pub'],
    ['/app/nulla', null, '404', 'pub'],
    ['/demo/nulla', null, '404', 'pub'],
  ])('shows %s', async (url, user, screen, shell) => {
    expect(await open(url, user, [STUDIO])).toMatchObject({ screen, shell, url });
  });

  it.each([
    ['/app', null, '/app/cerca'],
    ['/app/studio/richieste/r1?da=%2Fdemo', ARTIST, '/artista/richieste/r1?da=%2Fdemo'],
    ['/artista/agenda?giorno=2026-12-29', ARTIST, '/artista/calendario?giorno=2026-12-29'],
    ['/app?lang=en', null, '/app/cerca?lang=en'],
    ['/artista/oggi/richieste/r1', ARTIST, '/artista/richieste/r1'],
    ['/studio/calendario?giorno=2026-03-01', ARTIST, '/artista/calendario?giorno=2026-03-01'],
    ['/accedi/artista', null, '/accedi'],
  ])('redirects %s', async (url, user, target) => {
    expect((await open(url, user)).url).toBe(target);
  });

  it.each([
    '/accedi/recupera',
    '/accedi/nuova-password',
    '/accedi/conferma-email',
    '/accedi/altro-account',
    '/link-scaduto',
  ])('shows the title of %s in the narrow layout', async (url) => {
    expect(await open(url, CLIENT)).toMatchObject({ url, narrow: true });
  });

  it('provides the parameters, permission and back link of a route', async () => {
    expect(await open('/studio/s1/team/m1?x=1#y', CLIENT, [STUDIO])).toMatchObject({
      params: { id: 's1', memberId: 'm1' },
      gate: 'team',
      back: '/studio/:id/team',
      path: '/studio/s1/team/m1',
    });
  });
});

describe('access to a page', () => {
  const signIn = (refused: string) => `/accedi?ritorno=${encodeURIComponent(refused)}`;
  const otherAccount = (refused: string) => `/accedi/altro-account?ritorno=${encodeURIComponent(refused)}`;

  it.each<[string, Partial<User> | null, string, string]>([
    ['a guest, an account page', null, '/app/account?tab=x', signIn('/app/account?tab=x')],
    [
      'a guest, the project list of a device without projects',
      null,
      '/app/progetti',
      signIn('/app/progetti'),
    ],
    ['a guest, an incomplete alert link', null, '/app/avvisi?email=a', signIn('/app/avvisi?email=a')],
    ['a guest, an alert link', null, '/app/avvisi?email=a&t=b', '/app/avvisi?email=a&t=b'],
    ['a guest, the artist area', null, '/artista/richieste', signIn('/artista/richieste')],
    ['a guest, the redirect after signing in', null, '/accedi/smista?ritorno=%2Fartista', signIn('/artista')],
    ['a client, the sign-in page', CLIENT, '/accedi?ritorno=%2Fapp%2Favvisi', '/app/avvisi'],
    [
      'a client, a return path to a sign-in page',
      CLIENT,
      '/accedi?ritorno=%2Faccedi%2Frecupera',
      '/app/cerca',
    ],
    ['a client, the artist area', CLIENT, '/artista/richieste', '/app/cerca'],
    [
      'a client, one artist’s request',
      CLIENT,
      '/artista/richieste/r1',
      otherAccount('/artista/richieste/r1'),
    ],
    [
      'a client, an artist’s day',
      CLIENT,
      '/artista/calendario?giorno=2026-03-01',
      otherAccount('/artista/calendario?giorno=2026-03-01'),
    ],
    ['a client, the onboarding for artists', CLIENT, '/artista/benvenuto', '/artista/benvenuto'],
    ['a client, a studio without being a member', CLIENT, '/studio/s1', '/studio'],
    ['an artist, the client area', ARTIST, '/app/cerca', '/artista'],
    [
      'an artist, a project to send',
      ARTIST,
      '/app/progetti/brief?artista=a',
      otherAccount('/app/progetti/brief?artista=a'),
    ],
    ['an artist, a project that was sent', ARTIST, '/app/progetti/t1', '/app/progetti/t1'],
    ['an artist, the confirmation page of a client', ARTIST, '/app/progetti/inviato?progetto=t1', '/artista'],
    ['an artist, her own appointments', ARTIST, '/app/appuntamenti', '/app/appuntamenti'],
    ['an artist, an alert link', ARTIST, '/app/avvisi?email=a&t=b', '/app/avvisi?email=a&t=b'],
    ['an artist, the onboarding again', ARTIST, '/artista/benvenuto', '/artista'],
    [
      'a new artist, the calendar before the onboarding',
      NEW_ARTIST,
      '/artista/calendario',
      '/artista/benvenuto',
    ],
  ])('is granted or redirected: %s', async (_, user, url, target) => {
    expect((await open(url, user)).url).toBe(target);
  });

  it.each([
    ['the team without permission', OWN_CHAIR, '/studio/s1/team', '/studio/s1'],
    ['the hub, which is open to all members', OWN_CHAIR, '/studio/s1/studio', '/studio/s1/studio'],
    ['the consents, which the role alone doesn’t open', STUDIO, '/studio/s1/consensi', '/studio/s1'],
    ['the team as its owner', STUDIO, '/studio/s1/team', '/studio/s1/team'],
    ['the artist area as a studio’s member', STUDIO, '/artista', '/studio'],
  ])('is granted or redirected for a studio member: %s', async (_, studio, url, target) => {
    expect((await open(url, CLIENT, [studio])).url).toBe(target);
  });

  it.each([
    ['a project that an account has opened', CLIENT, '/app/progetti/t2', '/app/progetti'],
    ['a project that an account has sent', CLIENT, '/app/progetti/inviato?progetto=t2', '/app/progetti'],
    ['a project that was opened before signing in', null, '/app/progetti/t2', '/app/progetti'],
    ['alerts that an account has opened', CLIENT, '/app/avvisi?email=a&t=b', '/app/avvisi'],
  ])('is denied to the back button after a sign-out: %s', async (_what, user, link, list) => {
    await open('/app/progetti/t1', user);
    const router = TestBed.inject(Router);
    router.initialNavigation();
    await router.navigateByUrl(link);
    await router.navigateByUrl('/demo');
    await TestBed.inject(AuthService).logout();
    TestBed.inject(Location).back();
    await vi.waitFor(() => expect(router.url).toBe(signIn(list)));
    await router.navigateByUrl(link);
    expect(router.url).toBe(link);
  });

  it('is granted to the back button after a sign-out for a project in the device’s list', async () => {
    localStorage.setItem('vellora.project.tokens', '["t2"]');
    await open('/app/progetti/t1', null);
    const router = TestBed.inject(Router);
    router.initialNavigation();
    await router.navigateByUrl('/app/progetti/t2');
    await router.navigateByUrl('/demo');
    await TestBed.inject(AuthService).logout();
    TestBed.inject(Location).back();
    await vi.waitFor(() => expect(router.url).not.toBe('/demo'));
    expect(router.url).toBe('/app/progetti/t2');
  });

  const signOutElsewhere = () =>
    window.dispatchEvent(new StorageEvent('storage', { key: 'vellora.signing-out', newValue: '1' }));
  const expire = (auth: AuthService) => auth.refresh();
  const signInElsewhere = (id?: string) => async (auth: AuthService) => {
    await expire(auth);
    window.dispatchEvent(new StorageEvent('storage', { key: 'vellora.signed-in', newValue: id ?? null }));
  };

  it.each([
    ['/app/progetti/t2', 'signs out on another tab', signOutElsewhere, signIn('/app/progetti')],
    ['/app/avvisi?email=a&t=b', 'signs out on another tab', signOutElsewhere, signIn('/app/avvisi')],
    ['/app/progetti/t2', 'has to sign in again', expire, '/app/progetti/t2'],
    [
      '/app/progetti/t2',
      'has signed in again on another tab',
      signInElsewhere(CLIENT.id),
      '/app/progetti/t2',
    ],
    [
      '/app/progetti/t2',
      'is replaced by another user on another tab',
      signInElsewhere('u9'),
      signIn('/app/progetti'),
    ],
  ])('is kept or ends for %s when the user who opened it %s', async (link, _how, end, target) => {
    await open('/app/progetti/t1', CLIENT);
    const auth = TestBed.inject(AuthService);
    const router = TestBed.inject(Router);
    TestBed.runInInjectionContext(redirectWhenSessionEnds);
    await auth.logout();
    await auth.adoptSession({ user: CLIENT } as AuthResponse);
    await router.navigateByUrl(link);
    await end(auth);
    await new Promise((resolve) => setTimeout(resolve));
    expect(router.url).toBe(target);
  });

  it('is granted to the members of a studio that was created a moment ago', async () => {
    expect((await open('/studio/s1/team', CLIENT, [], [STUDIO])).url).toBe('/studio/s1/team');
  });

  it.each([
    ['a sent project', 'vellora.project.tokens', '["t1"]', '/app/progetti'],
    ['a draft with answers', 'vellora.project.local', '{"answers":{}}', '/app/progetti'],
    ['an empty draft', 'vellora.project.local', '{"empty":true}', signIn('/app/progetti')],
  ])('is granted to the project list only if the device has projects: %s', async (_, key, value, target) => {
    localStorage.setItem(key, value);
    expect((await open('/app/progetti', null)).url).toBe(target);
  });
});
