import { ApplicationRef, DOCUMENT, Injector, inject } from '@angular/core';
import { BackNavigationService } from './navigation/back-navigation.ts';
import { redirectWhenSessionEnds } from './guards.ts';
import { LocaleService } from './language/locale.ts';
import { PlatformService } from './device/platform.ts';
import { RouteMetaService } from './navigation/route-meta.ts';
import { ScrollService } from './navigation/scroll.ts';
import { SheetRegistry } from './navigation/sheet-registry.ts';
import { AuthService } from './session/auth.ts';
import { STORAGE_KEYS, StorageService } from './device/storage.ts';
import { ignoreStrayTaps } from './navigation/stray-taps.ts';

/**
 * App initialiser: prepares storage, the native app and the language. The first navigation runs in parallel, except
 * on pages rendered by the server.
 */
export async function startUp(): Promise<void> {
  // Create these before the first `await`, so that none of them misses events of the first navigation.
  inject(RouteMetaService);
  inject(BackNavigationService);
  inject(SheetRegistry);
  inject(ScrollService);
  redirectWhenSessionEnds();
  if (inject(PlatformService).isBrowser) ignoreStrayTaps(inject(DOCUMENT));
  const startNative = nativeStarters();
  const locale = inject(LocaleService);
  const injector = inject(Injector);

  await inject(StorageService).init();
  void sendLeftMessages(injector);
  await startNative();
  await locale.init();
}

/** Sends messages that were still queued when the app was last closed. */
async function sendLeftMessages(injector: Injector): Promise<void> {
  if (!injector.get(StorageService).getJson<unknown[]>(STORAGE_KEYS.messages)?.length) return;
  await injector.get(ApplicationRef).whenStable();
  await injector.get(AuthService).restore();
  const { MessageQueue } = await import('./unsent/message-queue.ts');
  injector.get(MessageQueue).resume();
}

/**
 * Returns a function that starts the native services. In a browser it does nothing, and their code isn't
 * loaded.
 */
function nativeStarters(): () => Promise<void> {
  if (!inject(PlatformService).isNative()) return () => Promise.resolve();
  const injector = inject(Injector);
  return async () => {
    const [{ NativeShellService }, { NativeAuth }, { PushService }] = await Promise.all([
      import('./native/native-shell.ts'),
      import('./native/native-auth.ts'),
      import('./native/push.ts'),
    ]);
    const services = [injector.get(NativeShellService), injector.get(NativeAuth), injector.get(PushService)];
    for (const service of services) service.start();
  };
}
