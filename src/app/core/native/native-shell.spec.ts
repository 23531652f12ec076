import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { afterEach, describe, expect, it, vi } from 'vitest';
import type { GoogleSessionBody, User } from '../../../../contract/auth.ts';
import { BackNavigationService } from '../navigation/back-navigation.ts';
import { FakeServer } from '../testing/fake-server.ts';
import { RefetchTrigger } from '../server-state/refetch-trigger.ts';
import { WEB_ORIGIN } from '../device/platform.ts';
import { ScrollService } from '../navigation/scroll.ts';
import { AuthService } from '../session/auth.ts';
import { SheetRegistry } from '../navigation/sheet-registry.ts';
import { StorageService } from '../device/storage.ts';
import { fakePhone, fakePlugin } from '../testing/fake-phone.ts';
import { PendingGoogleFlow } from './pending-google-flow.ts';
import { NativeAuth } from './native-auth.ts';
import { NativeShellService } from './native-shell.ts';
import { NATIVE_PLUGINS } from './plugins.ts';

const root = document.documentElement;

function start(kind: 'android' | 'ios' | 'web' = 'android', stored: Record<string, string> = {}) {
  const phone = kind === 'web' ? undefined : fakePhone(kind, stored);
  const server = new FakeServer().on('POST /auth/logout', null);
  const app = fakePlugin({ minimizeApp: vi.fn().mockRejectedValue(new Error('refused')) });
  const keyboard = fakePlugin({});
  const browser = {
    open: vi.fn().mockResolvedValue(null),
    close: vi.fn().mockRejectedValue(new Error('closed')),
  };
  const statusBar = { setStyle: vi.fn(), setBackgroundColor: vi.fn() };
  const plugins = {
    app: async () => ({ App: app }),
    browser: async () => ({ Browser: browser }),
    keyboard: async () => ({ Keyboard: keyboard }),
    statusBar: async () => ({ StatusBar: statusBar, Style: { Dark: 'DARK' } }),
  };
  TestBed.configureTestingModule({
    providers: [server.providers, phone?.providers ?? [], { provide: NATIVE_PLUGINS, useValue: plugins }],
  });
  TestBed.inject(NativeShellService).start();
  TestBed.inject(NativeShellService).start();
  const nativeAuth = TestBed.inject(NativeAuth);
  nativeAuth.start();
  const router = TestBed.inject(Router);
  const visited: string[] = [];
  vi.spyOn(router, 'navigateByUrl').mockImplementation(
    async (url) =>
      visited.push(router.serializeUrl(typeof url === 'string' ? router.parseUrl(url) : url)) > 0,
  );
  return { phone, server, app, keyboard, browser, statusBar, nativeAuth, visited };
}

async function sha256(text: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text));
  return Buffer.from(digest).toString('hex');
}

const settled = () => new Promise((resolve) => setTimeout(resolve, 5));

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
  root.removeAttribute('class');
  root.removeAttribute('style');
});

describe('the native app', () => {
  it('does nothing in a browser', async () => {
    const { app, keyboard, statusBar } = start('web');
    await settled();
    expect([...app.listensTo(), ...keyboard.listensTo(), root.className]).toEqual(['']);
    expect(statusBar.setStyle).not.toHaveBeenCalled();
  });

  it.each([
    { kind: 'android' as const, listens: ['backButton', 'appUrlOpen'], colours: [[{ color: '#090a08' }]] },
    { kind: 'ios' as const, listens: ['appUrlOpen'], colours: [] },
  ])('sets CSS classes, status bar and listeners on $kind', async ({ kind, listens, colours }) => {
    const { app, statusBar } = start(kind);
    await settled();
    expect(root.className).toBe(`vl-native vl-${kind}`);
    expect(statusBar.setStyle).toHaveBeenCalledExactlyOnceWith({ style: 'DARK' });
    expect(statusBar.setBackgroundColor.mock.calls).toEqual(colours);
    expect(app.listensTo()).toEqual(listens);
  });

  it('closes a sheet, goes back or minimises the app when the hardware back button is pressed', async () => {
    const { app } = start();
    await settled();
    const closeSheet = vi.fn(() => release());
    const back = vi.spyOn(TestBed.inject(BackNavigationService), 'back').mockReturnValue(true);
    const release = TestBed.inject(SheetRegistry).register(closeSheet);
    app.emit('backButton');
    expect([closeSheet.mock.calls.length, back.mock.calls.length]).toEqual([1, 0]);
    app.emit('backButton');
    expect(back).toHaveBeenCalledExactlyOnceWith('hardware');
    expect(app.minimizeApp).not.toHaveBeenCalled();
    back.mockReturnValue(false);
    app.emit('backButton');
    expect(app.minimizeApp).toHaveBeenCalledOnce();
  });

  it('adapts the page to the on-screen keyboard', async () => {
    const { keyboard } = start('ios');
    const reveal = vi.spyOn(TestBed.inject(ScrollService), 'revealFocused');
    await settled();
    keyboard.emit('keyboardWillShow', { keyboardHeight: 291 });
    expect([root.style.getPropertyValue('--vl-keyboard-height'), reveal.mock.calls.length]).toEqual([
      '291px',
      0,
    ]);
    expect(root.classList).toContain('vl-kb-open');
    keyboard.emit('keyboardDidShow');
    expect(reveal).toHaveBeenCalledOnce();
    keyboard.emit('keyboardWillHide');
    expect(root.style.getPropertyValue('--vl-keyboard-height')).toBe('0px');
    expect(root.classList).not.toContain('vl-kb-open');
  });
});

describe('a link that opens the native app', () => {
  it.each([
    ['https://vellora.example/artisti/noa', []],
    [`${WEB_ORIGIN.replace(/^https?/, 'https')}/artisti/noa?da=/a`, ['/artisti/noa?da=%2Fa']],
    [
      `${WEB_ORIGIN.replace(/^https?/, 'https')}/accedi/nuova-password?token=t`,
      ['/accedi/nuova-password?token=t'],
    ],
    [`${WEB_ORIGIN.replace(/^https?/, 'http')}/artisti/noa`, []],
    ['app.vellora://other', []],
  ])('opens the right page for %s: %o', async (url, expected) => {
    const { app, visited } = start();
    await settled();
    const readAnew = vi.fn();
    TestBed.inject(RefetchTrigger).subscribe(readAnew);
    app.emit('appUrlOpen', { url });
    await settled();
    expect(visited).toEqual(expected);
    // The page may already have been open with old data.
    expect(readAnew).toHaveBeenCalledTimes(expected.length);
  });
});

describe('the Google sign-in on a phone', () => {
  const session = { accessToken: 'a', refreshToken: 'r', user: { id: 'u1' } as User };
  const SESSION = 'POST /auth/google/session';

  it.each([
    { answer: 'code=c%2B1', given: session, visited: ['/accedi/smista?ritorno=%2Fapp%2Fprogetti'] },
    { answer: 'code=c%2B1', given: 401, visited: ['/accedi?errore=google&ritorno=%2Fapp%2Fprogetti'] },
    { answer: 'error=google', given: session, visited: ['/accedi?errore=google&ritorno=%2Fapp%2Fprogetti'] },
    {
      answer: 'error=account',
      given: session,
      visited: ['/accedi?errore=account&ritorno=%2Fapp%2Fprogetti'],
    },
    { answer: 'access=a&refresh=r', given: session, visited: [] },
  ])('opens the right page for the callback "$answer"', async ({ answer, given, visited }) => {
    const phone = start();
    phone.server.on(SESSION, given);
    await TestBed.inject(AuthService).loginWithGoogle({ ritorno: '/app/progetti', intent: 'ARTIST' });
    const { url, presentationStyle } = phone.browser.open.mock.calls[0][0];
    const [, secretHash] =
      /\/api\/auth\/google\?lang=it&returnTo=app\.vellora%3A%2F%2Fauth&intent=ARTIST&secretHash=(\w+)$/.exec(
        url,
      ) ?? [];
    expect(presentationStyle).toBe('popover');
    phone.app.emit('appUrlOpen', { url: `app.vellora://auth?${answer}` });
    await settled();
    expect(phone.browser.close).toHaveBeenCalledOnce();
    expect(phone.visited).toEqual(visited);
    expect(TestBed.inject(AuthService).isAuthenticated()).toBe(
      visited[0]?.startsWith('/accedi/smista') ?? false,
    );
    if (!answer.startsWith('code')) return expect(phone.server.calls).toEqual([]);
    const { code, secret } = phone.server.bodies[0] as GoogleSessionBody;
    expect([code, await sha256(secret)]).toEqual(['c+1', secretHash]);
  });

  it('passes the callback of a linked calendar to the server', async () => {
    const { server, app, visited } = start();
    await settled();
    server.on('POST /studio/calendar/link/google/answer', { connected: true });
    for (const answer of ['?state=app.s&code=c%2F1', '?error=access_denied&state=app.s']) {
      TestBed.inject(PendingGoogleFlow).expect();
      app.emit('appUrlOpen', { url: `app.vellora://auth${answer}` });
      await settled();
      expect(server.bodies.at(-1)).toEqual({ answer });
      expect(visited.at(-1)).toBe('/artista/impostazioni/disponibilita');
    }
  });

  it.each(['error=google', 'state=app.s&code=c'])(
    'ignores a callback that the app isn’t waiting for: %s',
    async (answer) => {
      const { server, nativeAuth, visited } = start();
      await nativeAuth.handleUrl(`app.vellora://auth?${answer}`);
      expect([server.calls, visited]).toEqual([[], []]);
    },
  );

  it('ignores a code that is unexpected, expired or used twice', async () => {
    vi.useFakeTimers({ toFake: ['Date'] });
    const { server, nativeAuth, visited } = start();
    server.on(SESSION, session);
    const codeArrives = () => nativeAuth.handleUrl('app.vellora://auth?code=c');
    await codeArrives();
    await nativeAuth.openGoogle();
    vi.advanceTimersByTime(10 * 60_000);
    await codeArrives();
    expect(server.calls).toEqual([]);

    await nativeAuth.openGoogle();
    await Promise.all([codeArrives(), codeArrives()]);
    expect(server.calls).toEqual([SESSION]);
    expect(visited).toEqual(['/accedi/smista']);
  });

  it('completes the sign-in even if the phone has closed the app in the meantime', async () => {
    const { nativeAuth, phone } = start();
    await nativeAuth.openGoogle({ ritorno: '/app/progetti' });
    await settled();
    TestBed.resetTestingModule();
    const next = start('android', Object.fromEntries(phone?.values ?? []));
    await TestBed.inject(StorageService).init();
    next.server.on(SESSION, session);
    await next.nativeAuth.handleUrl('app.vellora://auth?code=c');
    expect(next.visited).toEqual(['/accedi/smista?ritorno=%2Fapp%2Fprogetti']);
  });

  it.each(['the secret', 'the browser'])('shows an error if the phone doesn’t provide %s', async (what) => {
    const { browser, nativeAuth, visited } = start();
    if (what === 'the browser') browser.open.mockRejectedValue(new Error('none'));
    else vi.stubGlobal('crypto', {});
    await nativeAuth.openGoogle({ ritorno: '/app/progetti' });
    expect(visited).toEqual(['/accedi?errore=google&ritorno=%2Fapp%2Fprogetti']);
  });

  it('uses the return path only once', async () => {
    const { nativeAuth, visited } = start();
    await nativeAuth.openGoogle({ ritorno: '/app/progetti' });
    await nativeAuth.handleUrl('app.vellora://auth?error=google');
    await nativeAuth.handleUrl('app.vellora://auth?error=google');
    expect(visited).toEqual(['/accedi?errore=google&ritorno=%2Fapp%2Fprogetti']);
  });
});
