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
 * Capacitor plugins. Each is loaded on first use, to keep it out of the web bundle.
 *
 * Never resolve a promise with a plugin itself: await its module and destructure the plugin from that. A
 * plugin responds to every property name, including `then`, so a promise that resolves to one never settles.
 */
export const NATIVE_PLUGINS = new InjectionToken<typeof loaders>('NATIVE_PLUGINS', {
  factory: () => loaders,
});

/** Calls an optional feature of the phone and ignores its failure. */
export async function attempt(call: () => Promise<unknown>): Promise<void> {
  try {
    await call();
  } catch {
    // The app works without it.
  }
}
