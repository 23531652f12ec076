import { DOCUMENT, Injectable, inject } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { type Observable, Subject } from 'rxjs';
import { isNote } from './note-navigation.ts';
import { PlatformService } from '../platform.ts';

/** Knows what scrolls the page: its own container, or on a window too low for that the frame with all its bars. */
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
      if (event instanceof NavigationEnd && !isNote(this.router)) this.startPage(event.urlAfterRedirects);
    });
  }

  /** Binds the page's container and the frame around it; the answer unbinds them. */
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

  /** What scrolls at the moment. */
  container(): HTMLElement | null {
    const isOpen = this.element && getComputedStyle(this.element).overflowY === 'visible';
    return isOpen ? this.frame : this.element;
  }

  resetScroll(): void {
    const container = this.container();
    if (container) container.scrollTop = 0;
  }

  scrollToTop(): void {
    this.container()?.scrollTo({ top: 0, behavior: smoothly() });
  }

  scrollToId(id: string, smooth = false): void {
    if (!this.isBrowser) return;
    const target = this.document.getElementById(id);
    target?.scrollIntoView({ block: 'start', behavior: smooth ? smoothly() : 'auto' });
    target?.focus({ preventScroll: true });
  }

  /** Brings the field that is being typed into back into view, once the keyboard has taken its room. */
  revealFocused(): void {
    const focused = this.document.activeElement;
    if (focused && this.element?.contains(focused)) {
      focused.scrollIntoView({ block: 'center', behavior: smoothly() });
    }
  }

  private startPage(url: string): void {
    // A page that came finished from the server may have been read before the app woke up.
    const isFirst = this.shownPath === null;
    const alreadyRead = isFirst && (this.container()?.scrollTop ?? 0) > 0;
    const path = url.split(/[?#]/, 1)[0];
    const isOther = !isFirst && path !== this.shownPath;
    this.shownPath = path;
    if (!this.isBrowser || alreadyRead) return;

    this.resetScroll();
    // What had the focus went with the old page. Whoever hears the app is told the new one's name.
    if (isOther) this.element?.focus({ preventScroll: true });
    const { fragment } = this.router.parseUrl(url);
    // The new page is drawn on the next turn.
    if (fragment) setTimeout(() => this.scrollToId(fragment));
  }
}

/** How to scroll, for somebody who may have asked for less motion. */
export function smoothly(): ScrollBehavior {
  return globalThis.matchMedia?.('(prefers-reduced-motion: reduce)').matches ? 'auto' : 'smooth';
}
