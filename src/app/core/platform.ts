import { DOCUMENT, isPlatformBrowser } from '@angular/common';
import { inject, Injectable, InjectionToken, PLATFORM_ID, signal } from '@angular/core';

/** Every page brings the first along; the build for the phones writes in both. Tests run without them. */
declare const VELLORA_WEB_ORIGIN: string | undefined;
declare const VELLORA_API_ORIGIN: string | undefined;

/** What never changes while the application runs. */
interface BuildEnvironment {
  /** Where people open the site: the base of every link that is shared. */
  readonly webOrigin: string;
  /** Where the native shell finds the API. */
  readonly apiOrigin: string;
  /** A band then says that the artists aren't real. */
  readonly demoMode: boolean;
}

const webOrigin =
  typeof VELLORA_WEB_ORIGIN === 'string' && VELLORA_WEB_ORIGIN ? VELLORA_WEB_ORIGIN : 'http://localhost:3000';

export const Environment: BuildEnvironment = {
  webOrigin,
  apiOrigin: typeof VELLORA_API_ORIGIN === 'string' && VELLORA_API_ORIGIN ? VELLORA_API_ORIGIN : webOrigin,
  demoMode: false,
};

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
