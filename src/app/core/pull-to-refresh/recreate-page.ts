import { ApplicationRef, type Injector } from '@angular/core';
import {
  ChildrenOutletContexts,
  NavigationStart,
  PRIMARY_OUTLET,
  Router,
  type RouterOutlet,
} from '@angular/router';
import { firstValueFrom } from 'rxjs';
import { freezePage } from './freeze-page.ts';
import { REFRESH_CAP_MS, settledWithin } from './refresh-coordinator.ts';

/** The router outlet of the page, and the elements around it. */
interface Stage {
  readonly outlet: RouterOutlet;
  readonly body: HTMLElement;
  readonly container: HTMLElement;
}

/**
 * Refreshes the page by replacing its component with a new instance, which loads its data again. There is no
 * navigation. The old page stays visible until the new one is ready.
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
    // The new page only sends its requests in the next task.
    await new Promise((resolve) => setTimeout(resolve));
    await settledWithin(REFRESH_CAP_MS, () => calm(application));
  } finally {
    navigations.unsubscribe();
    clearOldPage();
  }
}

/**
 * Waits until the app stays stable. It may also be stable for a moment before the page's first request, or
 * between two.
 */
async function calm(application: ApplicationRef): Promise<void> {
  do {
    await application.whenStable();
    await new Promise((resolve) => setTimeout(resolve));
  } while (!(await firstValueFrom(application.isStable)));
}
