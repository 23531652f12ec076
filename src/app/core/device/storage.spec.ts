import { PLATFORM_ID } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { fakePhone } from '../testing/fake-phone.ts';
import { DEVICE_STORE, STORAGE_KEYS, StorageService } from './storage.ts';

const { words, messages, me } = STORAGE_KEYS;

function start(providers: unknown[] = []): StorageService {
  TestBed.resetTestingModule();
  TestBed.configureTestingModule({ providers });
  return TestBed.inject(StorageService);
}

/** All values in `localStorage`. */
const readable = () =>
  Array.from({ length: localStorage.length }, (_, index) =>
    localStorage.getItem(localStorage.key(index) ?? ''),
  );

afterEach(() => {
  vi.unstubAllGlobals();
  localStorage.clear();
});

describe('storage on a phone', () => {
  it('keeps the value of every key after a restart of the app', async () => {
    const phone = fakePhone('android');
    const keys = Object.values(STORAGE_KEYS);
    const storage = start(phone.providers);
    await storage.init();
    keys.forEach((key) => storage.set(key, `value of ${key}`));
    storage.remove(keys[0]);
    expect(storage.get(keys[0])).toBeNull();
    expect(storage.get(keys[1])).toBe(`value of ${keys[1]}`);
    await vi.waitFor(() => expect(phone.values.size).toBe(keys.length - 1));

    const next = start(phone.providers);
    await next.init();
    expect(keys.map((key) => next.get(key))).toEqual([
      null,
      ...keys.slice(1).map((key) => `value of ${key}`),
    ]);
  });

  it('is read only once, and returns null for a key that can’t be read', async () => {
    fakePhone('ios');
    const get = vi.fn(async (key: string) => {
      if (key === STORAGE_KEYS.locale) throw new Error('locked');
      return 'x';
    });
    const set = vi.fn().mockRejectedValue(new Error('full'));
    const storage = start([{ provide: DEVICE_STORE, useValue: async () => ({ get, set }) }]);
    await Promise.all([storage.init(), storage.init()]);
    expect(get).toHaveBeenCalledTimes(Object.keys(STORAGE_KEYS).length);
    expect([storage.get(STORAGE_KEYS.locale), storage.get(STORAGE_KEYS.me)]).toEqual([null, 'x']);
    storage.set(STORAGE_KEYS.locale, 'de');
    await vi.waitFor(() => expect(set).toHaveBeenCalled());
    expect(storage.get(STORAGE_KEYS.locale)).toBe('de');
  });

  it('doesn’t write session tokens to the unencrypted preferences', async () => {
    const { deviceStore } = await import('./device-store.ts');
    await deviceStore.set(STORAGE_KEYS.access, 'access-1');
    await deviceStore.set(STORAGE_KEYS.refresh, 'refresh-1');
    await deviceStore.set(STORAGE_KEYS.locale, 'de');
    expect(readable()).toEqual(['de']);
    expect(await deviceStore.get(STORAGE_KEYS.refresh)).toBe('refresh-1');
    await deviceStore.remove(STORAGE_KEYS.refresh);
    expect(await deviceStore.get(STORAGE_KEYS.refresh)).toBeNull();
  });
});

describe('storage in a browser', () => {
  it('saves JSON, and returns null for invalid JSON without deleting it', () => {
    const storage = start();
    storage.setJson(words, ['a']);
    storage.set(messages, '{');
    expect(storage.getJson(words)).toEqual(['a']);
    expect(storage.getJson(messages)).toBeNull();
    expect(storage.getJson(me)).toBeNull();
    expect(storage.get(messages)).toBe('{');
  });

  it('doesn’t throw when it is blocked', () => {
    const blocked = () => {
      throw new DOMException('denied', 'SecurityError');
    };
    vi.stubGlobal('localStorage', {
      getItem: blocked,
      setItem: blocked,
      removeItem: blocked,
      clear: () => null,
    });
    const storage = start();
    storage.set(words, 'value');
    storage.remove(words);
    expect(storage.get(words)).toBeNull();
  });
});

it('neither reads nor writes storage during server-side rendering', () => {
  localStorage.setItem(words, 'value');
  const storage = start([{ provide: PLATFORM_ID, useValue: 'server' }]);
  storage.set(messages, 'value');
  storage.remove(words);
  expect(storage.get(words)).toBeNull();
  expect(readable()).toEqual(['value']);
});
