import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { of } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { User } from '../../../../contract/auth.ts';
import { ServerResource } from '../server-state/server-resource.ts';
import { AuthService } from '../session/auth.ts';
import { fakePhone, fakePlugin } from '../testing/fake-phone.ts';
import { FakeServer } from '../testing/fake-server.ts';
import { NATIVE_PLUGINS } from './plugins.ts';
import { NATIVE_PUSH, PushService } from './push.ts';

const user = { id: 'u1' } as User;
const session = { accessToken: 'a', refreshToken: 'r', user };

let server: FakeServer;
let permission: string;
const answered = vi.fn(() => 'granted');
const register = vi.fn();
const clear = vi.fn();

beforeEach(() => {
  vi.clearAllMocks();
  permission = 'granted';
  server = new FakeServer().on('POST /auth/logout', null).on('POST /auth/devices', null);
  server.on('DELETE /auth/devices/t%2F1', null);
});
afterEach(() => vi.unstubAllGlobals());

function start({ isOn = true, isPhone = true } = {}) {
  const phone = isPhone ? fakePhone('ios') : undefined;
  const plugin = fakePlugin({
    checkPermissions: async () => ({ receive: permission }),
    requestPermissions: async () => ({ receive: (permission = answered()) }),
    register: async () => register(),
    removeAllDeliveredNotifications: async () => clear(),
  });
  TestBed.configureTestingModule({
    providers: [
      server.providers,
      phone?.providers ?? [],
      { provide: NATIVE_PUSH, useValue: isOn },
      { provide: NATIVE_PLUGINS, useValue: { push: async () => ({ PushNotifications: plugin }) } },
    ],
  });
  const push = TestBed.inject(PushService);
  push.start();
  return { push, plugin, auth: TestBed.inject(AuthService) };
}

/** Waits for all pending work. */
const settled = () => new Promise((resolve) => setTimeout(resolve, 5));
const deviceCalls = () => server.calls.filter((call) => call.includes('/auth/devices'));

it.each([{ isOn: false }, { isPhone: false }])(
  'does nothing in a browser, or if push notifications aren’t set up: %o',
  async (options) => {
    const { push, plugin, auth } = start(options);
    await auth.adoptSession(session);
    expect(await push.enable()).toBe('unsupported');
    await auth.logout();
    await settled();
    expect(plugin.listensTo()).toEqual([]);
    expect(deviceCalls()).toEqual([]);
  },
);

it.each([
  { before: 'granted', answer: '', asked: 0, result: 'granted' },
  { before: 'prompt', answer: 'granted', asked: 1, result: 'granted' },
  { before: 'prompt-with-rationale', answer: 'denied', asked: 1, result: 'denied' },
  { before: 'denied', answer: '', asked: 0, result: 'denied' },
])('asks for permission only if possible: $before', async ({ before, answer, asked, result }) => {
  permission = before;
  answered.mockReturnValue(answer);
  const { push } = start();
  expect(await push.enable()).toBe(result);
  expect(answered).toHaveBeenCalledTimes(asked);
  expect(register).toHaveBeenCalledTimes(result === 'granted' ? 1 : 0);
});

it('returns "denied" when the phone throws an error', async () => {
  register.mockImplementationOnce(() => {
    throw new Error('no service');
  });
  expect(await start().push.enable()).toBe('denied');
});

describe('the phone’s push token', () => {
  it('is uploaded once, removed at sign-out and uploaded again at the next sign-in', async () => {
    const { plugin, auth } = start();
    await settled();
    expect(register).not.toHaveBeenCalled();
    await auth.adoptSession(session);
    await settled();
    expect(register).toHaveBeenCalledOnce();

    plugin.emit('registration', { value: 't/1' });
    plugin.emit('registration', { value: 't/1' });
    await settled();
    expect(deviceCalls()).toEqual(['POST /auth/devices']);
    expect(server.bodies.at(-1)).toEqual({ platform: 'IOS', token: 't/1' });

    await auth.logout();
    await auth.adoptSession(session);
    await settled();
    expect(deviceCalls()).toEqual(['POST /auth/devices', 'DELETE /auth/devices/t%2F1', 'POST /auth/devices']);
    expect(register).toHaveBeenCalledOnce();
  });

  it('is removed again if the user signs out during the upload', async () => {
    let uploaded!: (answer: null) => void;
    server.on('POST /auth/devices', new Promise((resolve) => (uploaded = resolve)));
    const { plugin, auth } = start();
    await auth.adoptSession(session);
    await settled();
    plugin.emit('registration', { value: 't/1' });
    await settled();
    await auth.logout();
    await settled();
    uploaded(null);
    await settled();
    expect(deviceCalls().slice(1)).toEqual(['DELETE /auth/devices/t%2F1', 'DELETE /auth/devices/t%2F1']);
  });

  it('is uploaded again after a failed upload', async () => {
    server.on('POST /auth/devices', 503, null);
    const { push, plugin, auth } = start();
    await auth.adoptSession(session);
    await settled();
    plugin.emit('registration', { value: 't/1' });
    await settled();
    await push.enable();
    await push.enable();
    expect(deviceCalls()).toEqual(['POST /auth/devices', 'POST /auth/devices']);
  });
});

it('removes delivered notifications from the phone at sign-out', async () => {
  const { auth } = start();
  await auth.adoptSession(session);
  await settled();
  expect(clear).not.toHaveBeenCalled();
  await auth.logout();
  await settled();
  expect(clear).toHaveBeenCalledOnce();
});

it('opens the page of a tapped notification', async () => {
  const { plugin } = start();
  const navigate = vi.spyOn(TestBed.inject(Router), 'navigateByUrl').mockResolvedValue(true);
  await settled();
  plugin.emit('pushNotificationActionPerformed', { notification: { data: { token: 't1' } } });
  expect(navigate).toHaveBeenCalledWith('/app/progetti/t1');
});

it('reloads the page of a tapped notification if it is already open', async () => {
  const { plugin } = start();
  await settled();
  const ask = vi.fn(() => of('10:00'));
  TestBed.runInInjectionContext(() => new ServerResource(ask, ''));
  TestBed.tick();
  expect(ask).toHaveBeenCalledOnce();
  const data = { path: TestBed.inject(Router).url };
  plugin.emit('pushNotificationActionPerformed', { notification: { data } });
  expect(ask).toHaveBeenCalledTimes(2);
});
