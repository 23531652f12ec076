import { bootstrapApplication } from '@angular/platform-browser';
import { appProviders, hydratingProviders } from './app/core/app-providers.ts';
import { AppRoot } from './app/core/app-root.ts';

const isServerRendered = document.querySelector('app-root[ng-server-context]') !== null;
const providers = isServerRendered ? hydratingProviders() : appProviders({ blockingNavigation: true });

bootstrapApplication(AppRoot, { providers })
  .catch((error: unknown) => console.error(error))
  .finally(() => document.documentElement.classList.remove('vl-translating'));
