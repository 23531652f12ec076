import { provideHttpClient, withFetch, withInterceptors } from '@angular/common/http';
import {
  type EnvironmentProviders,
  ErrorHandler,
  type Provider,
  provideAppInitializer,
  provideBrowserGlobalErrorListeners,
} from '@angular/core';
import { provideClientHydration, withEventReplay } from '@angular/platform-browser';
import {
  RouteReuseStrategy,
  type Routes,
  UrlSerializer,
  provideRouter,
  withComponentInputBinding,
  withEnabledBlockingInitialNavigation,
  withNavigationErrorHandler,
  withPreloading,
  withRouterConfig,
} from '@angular/router';
import { HAPTIC_TAP } from '../ui/haptic-tap.ts';
import { OPEN_SHEETS } from '../ui/sheet-registry-token.ts';
import { authInterceptor } from './session/auth-interceptor.ts';
import { keepaliveInterceptor } from './http/unload-queue.ts';
import { languageInterceptor } from './language/language-interceptor.ts';
import { NextPages } from './navigation/next-pages.ts';
import { idempotencyInterceptor } from './http/idempotency-interceptor.ts';
import { hapticTap } from './device/platform.ts';
import { PagePerRecord } from './navigation/page-per-record.ts';
import { ROUTES } from './routes.ts';
import { SheetRegistry } from './navigation/sheet-registry.ts';
import { SingleValueUrls } from './navigation/single-value-urls.ts';
import { startUp } from './start-up.ts';
import { onNavigationError, pageErrorHandler } from './navigation/unreachable-page.ts';

interface StartOptions {
  /** Delays the first render until the first navigation has passed its guards. */
  readonly blockingNavigation: boolean;
  readonly routes?: Routes;
}

export function appProviders({
  blockingNavigation,
  routes = ROUTES,
}: StartOptions): (Provider | EnvironmentProviders)[] {
  return [
    provideBrowserGlobalErrorListeners(),
    { provide: ErrorHandler, useFactory: pageErrorHandler },
    provideAppInitializer(startUp),
    provideRouter(
      routes,
      withRouterConfig({ paramsInheritanceStrategy: 'always' }),
      withComponentInputBinding(),
      withNavigationErrorHandler(onNavigationError),
      withPreloading(NextPages),
      ...(blockingNavigation ? [withEnabledBlockingInitialNavigation()] : []),
    ),
    { provide: UrlSerializer, useClass: SingleValueUrls },
    { provide: RouteReuseStrategy, useClass: PagePerRecord },
    provideHttpClient(
      withFetch(),
      withInterceptors([keepaliveInterceptor, idempotencyInterceptor, languageInterceptor, authInterceptor]),
    ),
    { provide: OPEN_SHEETS, useExisting: SheetRegistry },
    { provide: HAPTIC_TAP, useValue: hapticTap },
  ];
}

export function hydratingProviders(routes?: Routes): (Provider | EnvironmentProviders)[] {
  return [appProviders({ blockingNavigation: false, routes }), provideClientHydration(withEventReplay())];
}
