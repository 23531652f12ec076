import { DOCUMENT, isPlatformBrowser } from '@angular/common';
import { inject, Injectable, InjectionToken, PLATFORM_ID, signal } from '@angular/core';
import type { Site } from '../../../contract/site.ts';

/** Every page brings it along, and the build for the phones writes it in. Tests run without it. */
declare const VELLORA_SITE: Site | undefined;

const UNTOLD: Site = {
  webOrigin: 'http://localhost:3000',
  apiOrigin: 'http://localhost:3000',
  demoMode: false,
  google: false,
  testApp: false,
  push: false,
  operator: { name: '', address: '', email: '' },
};

/** What never changes while the application runs. */
export const Environment: Site = typeof VELLORA_SITE === 'object' ? VELLORA_SITE : UNTOLD;

/** Links that come from outside are followed only when they begin with it. */
export const WEB_ORIGIN = Environment.webOrigin;

export type PlatformKind = 'web' | 'android' | 'ios';

/** The native shell puts its bridge into the page; asking for it here keeps its library out of the browser. */
interface NativeBridge {
  getPlatform?(): string;
}

function runningPlatform(): PlatformKind {
  const name = (globalThis as { Capacitor?: NativeBridge }).Capacitor?.getPlatform?.();
  return name === 'android' || name === 'ios' ? name : 'web';
}

/** What every request to the API begins with: the page's own origin, or the API's in the native shell. */
export const API_BASE = new InjectionToken<string>('API_BASE', {
  factory: () => (runningPlatform() === 'web' ? '' : Environment.apiOrigin) + '/api',
});

export function isApiUrl(url: string, base: string): boolean {
  return url === base || url.startsWith(`${base}/`) || url.startsWith(`${base}?`);
}

/** Where the application runs. It never changes during a run. */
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

/** One light tap of the phone; silent everywhere else. */
export function hapticTap(): void {
  if (runningPlatform() === 'web') return;
  import('@capacitor/haptics')
    .then(({ Haptics, ImpactStyle }) => Haptics.impact({ style: ImpactStyle.Light }))
    .catch(() => undefined);
}
