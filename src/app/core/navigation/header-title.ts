import { Injectable, computed, inject, signal } from '@angular/core';
import { NavigationStart, Router } from '@angular/router';
import { translate } from '../../domain/translate.ts';
import { RouteMetaService } from './route-meta.ts';

export type HeadingLevel = 'h1' | 'div';

/** Title in the app header: the route's own, or one that the page sets until the next navigation. */
@Injectable({ providedIn: 'root' })
export class HeaderTitleService {
  private readonly routeMeta = inject(RouteMetaService);
  private readonly ownTitle = signal<string | null>(null);
  private readonly ownLevel = signal<HeadingLevel | null>(null);

  readonly title = computed(() => {
    const routeTitle = this.routeMeta.meta().title;
    return this.ownTitle() ?? (routeTitle && translate(routeTitle));
  });
  readonly headingLevel = computed<HeadingLevel>(() => this.ownLevel() ?? 'h1');

  constructor() {
    inject(Router).events.subscribe((event) => {
      if (!(event instanceof NavigationStart)) return;
      this.setTitle(null);
      this.setHeadingLevel(null);
    });
  }

  /** Expects a translated string. */
  setTitle(title: string | null): void {
    this.ownTitle.set(title);
  }

  /** Pages with an `h1` of their own set "div", so that there is only one. */
  setHeadingLevel(level: HeadingLevel | null): void {
    this.ownLevel.set(level);
  }
}
