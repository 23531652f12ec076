import { DOCUMENT, isPlatformBrowser } from '@angular/common';
import { inject, Injectable, InjectionToken, PLATFORM_ID, signal } from '@angular/core';
import type { Site } from '../../../../contract/site.ts';

/** Global variable that the server adds to every page, and the native build to the app. Not defined in tests. */
declare const VELLORA_SITE: Site | undefined;

const DEFAULT_SITE: Site = {
  webOrigin: 'http://localhost:3000',
  apiOrigin: 'http://localhost:3000',
  demoMode: false,
  preregistration: true,
  google: false,
  testApp: false,
  push: false,
  operator: { name: '', address: '', email: '' },
};

/** Site configuration. Constant while the app runs. */
export const Environment: Site = typeof VELLORA_SITE === 'object' ? VELLORA_SITE : DEFAULT_SITE;

/** Origin of the website. Links that open the native app must point to it. */
export const WEB_ORIGIN = Environment.webOrigin;

export type PlatformKind = 'web' | 'android' | 'ios';

/**
 * Global that the native shell adds to the page. Reading it here keeps Capacitor's library out of the web
 * bundle.
 */
interface NativeBridge {
  getPlatform?(): string;
}

function runningPlatform(): PlatformKind {
  const name = (globalThis as { Capacitor?: NativeBridge }).Capacitor?.getPlatform?.();
  return name === 'android' || name === 'ios' ? name : 'web';
}

/** Base URL of the API: relative in a browser, absolute in the native app. */
export const API_BASE = new InjectionToken<string>('API_BASE', {
  factory: () => (runningPlatform() === 'web' ? '' : Environment.apiOrigin) + '/api',
});

export function isApiUrl(url: string, base: string): boolean {
  return url === base || url.startsWith(`${base}/`) || url.startsWith(`${base}?`);
}

/** Tells whether the app runs on the server, in a browser or as a native app. Constant while it runs. */
@Injectable({ providedIn: 'root' })
export class PlatformService {
  readonly isBrowser = isPlatformBrowser(inject(PLATFORM_ID));
  readonly isServer = !this.isBrowser;
  readonly kind: PlatformKind = this.isBrowser ? runningPlatform() : 'web';

  readonly platform = signal(this.kind).asReadonly();
  readonly isNative = signal(this.kind !== 'web').asReadonly();
  readonly isAndroid = signal(this.kind === 'android').asReadonly();
  readonly isIOS = signal(this.kind === 'ios').asReadonly();
  readonly isTouchPrimary = signal(this.isNative() || (this.isBrowser && hasCoarsePointer())).asReadonly();
}

function hasCoarsePointer(): boolean {
  return inject(DOCUMENT).defaultView?.matchMedia?.('(pointer: coarse)').matches ?? false;
}

/** Triggers a light vibration on phones. Does nothing in a browser. */
export function hapticTap(): void {
  if (runningPlatform() === 'web') return;
  import('@capacitor/haptics')
    .then(({ Haptics, ImpactStyle }) => Haptics.impact({ style: ImpactStyle.Light }))
    .catch(() => undefined);
}
