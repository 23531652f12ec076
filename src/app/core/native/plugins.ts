import { InjectionToken } from '@angular/core';

const loaders = {
  app: () => import('@capacitor/app'),
  browser: () => import('@capacitor/browser'),
  camera: () => import('@capacitor/camera'),
  geolocation: () => import('@capacitor/geolocation'),
  keyboard: () => import('@capacitor/keyboard'),
  push: () => import('@capacitor/push-notifications'),
  statusBar: () => import('@capacitor/status-bar'),
};

/**
 * The phone's facilities. Each is loaded when first used, so that none of them reaches a plain browser.
 *
 * A plugin must be taken out of its module after the wait, never be what a promise gives: it answers to every
 * name, `then` included, and such a promise would never settle.
 */
export const NATIVE_PLUGINS = new InjectionToken<typeof loaders>('NATIVE_PLUGINS', {
  factory: () => loaders,
});

/** For calls to the phone whose failure takes nothing from the app but a convenience. */
export async function attempt(call: () => Promise<unknown>): Promise<void> {
  try {
    await call();
  } catch {
    // The app works without it.
  }
}
