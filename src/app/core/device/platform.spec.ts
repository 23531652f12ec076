import { TestBed } from '@angular/core/testing';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { API_BASE, Environment, isApiUrl, PlatformService } from './platform.ts';

describe('the platform', () => {
  afterEach(() => vi.unstubAllGlobals());

  it('is "web" in a browser, with the API on the same origin', () => {
    const platform = TestBed.inject(PlatformService);
    expect([platform.isBrowser, platform.kind, platform.isNative()]).toEqual([true, 'web', false]);
    expect(TestBed.inject(API_BASE)).toBe('/api');
  });

  it('is "ios" in the native app on an iPhone, with an absolute API URL', () => {
    vi.stubGlobal('Capacitor', { getPlatform: () => 'ios' });
    const platform = TestBed.inject(PlatformService);
    expect([platform.isNative(), platform.isIOS(), platform.isAndroid()]).toEqual([true, true, false]);
    expect(platform.isTouchPrimary()).toBe(true);
    expect(TestBed.inject(API_BASE)).toBe(`${Environment.apiOrigin}/api`);
  });
});

it.each([
  ['/api', true],
  ['/api/auth/me', true],
  ['/api?x=1', true],
  ['/apix/me', false],
  ['/i18n/en/shared.json', false],
  ['https://elsewhere.example/api/me', false],
])('recognises whether %s is an API URL: %s', (url, belongs) => {
  expect(isApiUrl(url, '/api')).toBe(belongs);
});
