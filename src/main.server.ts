import { type BootstrapContext, bootstrapApplication } from '@angular/platform-browser';
import { provideServerRendering, withRoutes } from '@angular/ssr';
import { hydratingProviders } from './app/core/app-providers.ts';
import { AppRoot } from './app/core/app-root.ts';
import { provideInnerApi } from './app/core/inner-api.ts';
import { serverRoutes } from './server-routes.ts';

/** Where this server reaches the API from the inside. */
const innerOrigin = () => process.env['API_INNER_ORIGIN'] || 'http://127.0.0.1:3000';

export default function bootstrap(context: BootstrapContext) {
  const providers = [
    hydratingProviders(),
    provideServerRendering(withRoutes(serverRoutes)),
    provideInnerApi(innerOrigin),
  ];
  return bootstrapApplication(AppRoot, { providers }, context);
}
