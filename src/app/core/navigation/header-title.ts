import { Injectable, computed, inject, signal } from '@angular/core';
import { NavigationStart, Router } from '@angular/router';
import { translate } from '../../domain/translate.ts';
import { RouteMetaService } from '../route-meta.ts';

export type HeadingLevel = 'h1' | 'div';

/** The app header's title: the route's own, unless the page says otherwise until the next navigation. */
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

  /** Takes text in the shown language. */
  setTitle(title: string | null): void {
    this.ownTitle.set(title);
  }

  /** A page with a main heading of its own sets "div", so that the header isn't a second one. */
  setHeadingLevel(level: HeadingLevel | null): void {
    this.ownLevel.set(level);
  }
}
