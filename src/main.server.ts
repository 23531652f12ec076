import { inject, REQUEST_CONTEXT } from '@angular/core';
import { type BootstrapContext, bootstrapApplication } from '@angular/platform-browser';
import { provideServerRendering, RenderMode, withRoutes } from '@angular/ssr';
import { hydratingProviders } from './app/core/app-providers.ts';
import { AppRoot } from './app/core/app-root.ts';
import { provideInnerApi } from './app/core/http/inner-api.ts';
import { SERVER_ROUTES } from './server-routes.ts';

/** Origin at which the rendering server reaches the API. */
function innerOrigin(): string {
  const request = inject(REQUEST_CONTEXT, { optional: true }) as { apiOrigin: string } | null;
  return request?.apiOrigin ?? 'http://127.0.0.1:3000';
}

export default function bootstrap(context: BootstrapContext) {
  const providers = [
    hydratingProviders(SERVER_ROUTES),
    provideServerRendering(withRoutes([{ path: '**', renderMode: RenderMode.Server }])),
    provideInnerApi(innerOrigin),
  ];
  return bootstrapApplication(AppRoot, { providers }, context);
}
