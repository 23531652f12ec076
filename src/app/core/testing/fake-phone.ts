import { vi } from 'vitest';
import { DEVICE_STORE, type DeviceStore } from '../device/storage.ts';

/** Makes a test run as if in the native app, on a phone that already stores `stored`. */
export function fakePhone(kind: 'android' | 'ios', stored: Record<string, string> = {}) {
  vi.stubGlobal('Capacitor', { getPlatform: () => kind });
  const values = new Map(Object.entries(stored));
  const store: DeviceStore = {
    get: async (key) => values.get(key) ?? null,
    set: async (key, value) => void values.set(key, value),
    remove: async (key) => void values.delete(key),
  };
  return { values, providers: [{ provide: DEVICE_STORE, useValue: async () => store }] };
}

/** Fake Capacitor plugin. Keeps the listeners that the app registers, so that a test can `emit` events to them. */
export function fakePlugin<Methods extends object>(methods: Methods) {
  const listeners = new Map<string, (event: unknown) => void>();
  return {
    ...methods,
    addListener: async (name: string, listener: (event: unknown) => void) =>
      void listeners.set(name, listener),
    emit: (name: string, event?: unknown) => listeners.get(name)?.(event),
    listensTo: () => [...listeners.keys()],
  };
}
