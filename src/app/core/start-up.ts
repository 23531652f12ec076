import { ApplicationRef, DOCUMENT, Injector, inject } from '@angular/core';
import { BackNavigationService } from './navigation/back-navigation.ts';
import { leaveWithSession } from './guards.ts';
import { LocaleService } from './language/locale.ts';
import { PlatformService } from './platform.ts';
import { RouteMetaService } from './route-meta.ts';
import { ScrollService } from './navigation/scroll.ts';
import { SheetRegistry } from './navigation/sheet-registry.ts';
import { AuthService } from './session/auth.ts';
import { STORAGE_KEYS, StorageService } from './storage.ts';
import { ignoreStrayTaps } from './navigation/stray-taps.ts';

/** Prepares storage, the native shell and the language. The first navigation runs beside it. */
export async function startUp(): Promise<void> {
  // Created before anything is waited for, so that each of them sees the first navigation.
  inject(RouteMetaService);
  inject(BackNavigationService);
  inject(SheetRegistry);
  inject(ScrollService);
  leaveWithSession();
  if (inject(PlatformService).isBrowser) ignoreStrayTaps(inject(DOCUMENT));
  const startNative = nativeStarters();
  const locale = inject(LocaleService);
  const injector = inject(Injector);

  await inject(StorageService).init();
  void sendLeftMessages(injector);
  await startNative();
  await locale.init();
}

/** What was still on its way when the last page was closed. */
async function sendLeftMessages(injector: Injector): Promise<void> {
  if (!injector.get(StorageService).getJson<unknown[]>(STORAGE_KEYS.messages)?.length) return;
  await injector.get(ApplicationRef).whenStable();
  await injector.get(AuthService).restore();
  const { MessageQueue } = await import('./message-queue.ts');
  injector.get(MessageQueue).resume();
}

/** What starts the phone's own services; in a browser none of their code is loaded. */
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
