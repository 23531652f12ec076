import { ApplicationRef, type Injector } from '@angular/core';
import {
  ChildrenOutletContexts,
  NavigationStart,
  PRIMARY_OUTLET,
  Router,
  type RouterOutlet,
} from '@angular/router';
import { firstValueFrom } from 'rxjs';
import { REFRESH_CAP_MS, settledWithin } from '../refresh-coordinator.ts';
import { freezePage } from './freeze-page.ts';

/** Where the page is shown. */
interface Stage {
  readonly outlet: RouterOutlet;
  readonly body: HTMLElement;
  readonly container: HTMLElement;
}

/**
 * Replaces the page on screen by a new instance of itself, which loads its data anew. No navigation takes
 * place; the old page stands still in front until the new one is ready.
 */
export async function recreatePage({ outlet, body, container }: Stage, injector: Injector): Promise<void> {
  const context = injector.get(ChildrenOutletContexts).getContext(PRIMARY_OUTLET);
  if (!outlet.isActivated || !context?.route || context.outlet !== outlet) return;

  const application = injector.get(ApplicationRef);
  const oldPage = outlet.detach();
  const removeStill = freezePage(oldPage.location.nativeElement, body, container);
  const clearOldPage = () => {
    oldPage.destroy();
    removeStill();
  };
  const navigations = injector.get(Router).events.subscribe((event) => {
    if (event instanceof NavigationStart) clearOldPage();
  });
  try {
    outlet.activateWith(context.route, context.injector);
    application.tick();
    // Only then does the page ask for its data.
    await new Promise((resolve) => setTimeout(resolve));
    await settledWithin(REFRESH_CAP_MS, () => calm(application));
  } finally {
    navigations.unsubscribe();
    clearOldPage();
  }
}

/** A page may pause for a moment before its first request and between two, so only calm that lasts counts. */
async function calm(application: ApplicationRef): Promise<void> {
  do {
    await application.whenStable();
    await new Promise((resolve) => setTimeout(resolve));
  } while (!(await firstValueFrom(application.isStable)));
}
