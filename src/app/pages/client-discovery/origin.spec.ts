import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { NATIVE_PLUGINS } from '../../core/native/plugins.ts';
import { fakePhone } from '../../core/testing/fake-phone.ts';
import { FakeServer } from '../../core/testing/fake-server.ts';
import { OriginService } from './origin.ts';

const HERE = { coords: { latitude: 44.4938203, longitude: 11.3426327 } };

let server: FakeServer;

beforeEach(() => {
  localStorage.clear();
  server = new FakeServer().on('GET /geo/locate', { city: 'Modena' });
});
afterEach(() => vi.unstubAllGlobals());

type Ask = Geolocation['getCurrentPosition'];

/** Creates the service in a browser with this `getCurrentPosition` and permission state. */
function inBrowser(getCurrentPosition: Ask, state: PermissionState = 'prompt') {
  const ask = vi.fn(getCurrentPosition);
  const permissions = { query: async () => ({ state }) };
  vi.stubGlobal('navigator', { geolocation: { getCurrentPosition: ask }, permissions });
  return { origin: launch(), ask };
}

function launch(...providers: object[]): OriginService {
  TestBed.resetTestingModule();
  TestBed.configureTestingModule({ providers: [server.providers, ...providers] });
  return TestBed.inject(OriginService);
}

const finds: Ask = (found) => found(HERE as GeolocationPosition);
const fails =
  (code: number): Ask =>
  (_, failed) =>
    failed?.({ code } as GeolocationPositionError);

describe('the client’s city', () => {
  it('is Bologna until the client picks another, which the device remembers', () => {
    const origin = launch();
    expect([origin.located(), origin.query()]).toEqual([null, { from: 'Bologna' }]);
    origin.setCity('  ');
    expect(origin.located()).toBeNull();
    origin.setCity(' Parma ');
    expect([launch().located(), launch().source()]).toEqual(['Parma', 'picked']);
  });

  it('is located in the background once per run, with one permission request per device', async () => {
    const { origin, ask } = inBrowser(finds);
    await expect(Promise.all([origin.locate(), origin.locate()])).resolves.toEqual(['Modena', 'Modena']);
    expect(ask).toHaveBeenCalledTimes(1);
    expect(origin.source()).toBe('device');
    expect(server.queries).toEqual(['lat=44.49&lng=11.34']);

    const next = inBrowser(finds);
    await next.origin.locate();
    expect(next.ask).not.toHaveBeenCalled();
    await expect(next.origin.useDevice()).resolves.toBe('found');
  });

  it('isn’t overwritten if the client picks one while the device is being located', async () => {
    const position = Promise.withResolvers<void>();
    const { origin } = inBrowser(
      (found) => void position.promise.then(() => found(HERE as GeolocationPosition)),
    );
    const asked = [origin.locate(), origin.useDevice()];
    origin.setCity('Bari');
    position.resolve();
    await expect(Promise.all(asked)).resolves.toEqual(['Bari', 'found']);
    expect([origin.city(), origin.locating()]).toEqual(['Bari', false]);
  });

  it.each([
    ['denies access to the location', fails(1), { city: 'Modena' }, 'denied'],
    ['can’t determine the location', fails(2), { city: 'Modena' }, 'unavailable'],
    ['is at sea', finds, { city: null }, 'far'],
    ['is offline', finds, 0, 'unavailable'],
  ])('doesn’t change when the browser %s', async (_, answer, located, result) => {
    server.on('GET /geo/locate', located);
    const { origin } = inBrowser(answer);
    await expect(origin.useDevice()).resolves.toBe(result);
    expect([origin.located(), origin.locating()]).toEqual([null, false]);
  });

  it.each([
    ['grants the permission', 'granted', null, 'found'],
    ['denies the permission', 'denied', null, 'denied'],
    ['has location services switched off', 'granted', 'OS-PLUG-GLOC-0007', 'off'],
    ['takes too long', 'granted', 'OS-PLUG-GLOC-0010', 'unavailable'],
  ])('is located, or the failure explained, on a phone that %s', async (_, coarseLocation, code, result) => {
    const Geolocation = {
      checkPermissions: async () => ({ coarseLocation }),
      getCurrentPosition: async () => (code ? Promise.reject({ code }) : HERE),
    };
    const plugins = { geolocation: async () => ({ Geolocation }) };
    const phone = fakePhone('android').providers;
    const origin = launch(...phone, { provide: NATIVE_PLUGINS, useValue: plugins });
    await expect(origin.useDevice()).resolves.toBe(result);
  });
});
