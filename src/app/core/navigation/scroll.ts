import { DOCUMENT, Injectable, inject } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { type Observable, Subject } from 'rxjs';
import { pathOf } from './route-meta.ts';
import { isUrlSync } from './url-sync.ts';
import { PlatformService } from '../device/platform.ts';

/**
 * Scrolls the page and reports when it is scrolled. Use it instead of `window`, which never scrolls. The page
 * scrolls in its own container or, in very low windows, together with the bars around it.
 */
@Injectable({ providedIn: 'root' })
export class ScrollService {
  private readonly document = inject(DOCUMENT);
  private readonly router = inject(Router);
  private readonly isBrowser = inject(PlatformService).isBrowser;
  private readonly scrolled = new Subject<HTMLElement>();
  private element: HTMLElement | null = null;
  private frame: HTMLElement | null = null;
  private shownPath: string | null = null;

  readonly scroll$: Observable<HTMLElement> = this.scrolled.asObservable();

  constructor() {
    this.router.events.subscribe((event) => {
      if (event instanceof NavigationEnd && !isUrlSync(this.router)) this.startPage(event.urlAfterRedirects);
    });
  }

  /** Sets the page's container and the frame around it. Returns a function that detaches them. */
  attach(element: HTMLElement, frame = element): () => void {
    if (!this.isBrowser) return () => undefined;
    const listening = new AbortController();
    for (const scroller of new Set([element, frame])) {
      const announce = () => this.scrolled.next(scroller);
      scroller.addEventListener('scroll', announce, { passive: true, signal: listening.signal });
    }
    this.element = element;
    this.frame = frame;
    return () => {
      listening.abort();
      if (this.element === element) this.element = this.frame = null;
    };
  }

  /** Returns the element that scrolls at the current window size. */
  container(): HTMLElement | null {
    const isOpen = this.element && getComputedStyle(this.element).overflowY === 'visible';
    return isOpen ? this.frame : this.element;
  }

  resetScroll(): void {
    const container = this.container();
    if (container) container.scrollTop = 0;
  }

  scrollToTop(): void {
    this.container()?.scrollTo({ top: 0, behavior: scrollBehavior() });
  }

  scrollToId(id: string, smooth = false): void {
    if (!this.isBrowser) return;
    const target = this.document.getElementById(id);
    target?.scrollIntoView({ block: 'start', behavior: smooth ? scrollBehavior() : 'auto' });
    target?.focus({ preventScroll: true });
  }

  /** Scrolls the focused field back into view after the phone's keyboard has opened. */
  revealFocused(): void {
    const focused = this.document.activeElement;
    if (focused && this.element?.contains(focused)) {
      focused.scrollIntoView({ block: 'center', behavior: scrollBehavior() });
    }
  }

  private startPage(url: string): void {
    // The user may have scrolled a server-rendered page before hydration.
    const isFirst = this.shownPath === null;
    const alreadyRead = isFirst && (this.container()?.scrollTop ?? 0) > 0;
    const path = pathOf(url);
    const isOther = !isFirst && path !== this.shownPath;
    this.shownPath = path;
    if (!this.isBrowser || alreadyRead) return;

    this.resetScroll();
    // The focused element is gone with the old page. Focusing the new page makes screen readers announce its
    // name.
    if (isOther) this.element?.focus({ preventScroll: true });
    const { fragment } = this.router.parseUrl(url);
    // The new page is rendered in the next task.
    if (fragment) setTimeout(() => this.scrollToId(fragment));
  }
}

/** Returns smooth scrolling, unless the user prefers reduced motion. */
export function scrollBehavior(): ScrollBehavior {
  return globalThis.matchMedia?.('(prefers-reduced-motion: reduce)').matches ? 'auto' : 'smooth';
}
