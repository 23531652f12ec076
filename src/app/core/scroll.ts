import { DOCUMENT, Injectable, inject } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { type Observable, Subject } from 'rxjs';
import { isNote } from './note-navigation.ts';
import { PlatformService } from './platform.ts';

/** The frame's scroll container, the only element that scrolls a page. */
@Injectable({ providedIn: 'root' })
export class ScrollService {
  private readonly document = inject(DOCUMENT);
  private readonly router = inject(Router);
  private readonly isBrowser = inject(PlatformService).isBrowser;
  private readonly scrolled = new Subject<HTMLElement>();
  private element: HTMLElement | null = null;
  private shownPath: string | null = null;

  readonly scroll$: Observable<HTMLElement> = this.scrolled.asObservable();

  constructor() {
    this.router.events.subscribe((event) => {
      if (event instanceof NavigationEnd && !isNote(this.router)) this.startPage(event.urlAfterRedirects);
    });
  }

  /** Binds the container; the answer unbinds it. */
  attach(element: HTMLElement): () => void {
    if (!this.isBrowser) return () => undefined;
    const announce = () => this.scrolled.next(element);
    this.element = element;
    element.addEventListener('scroll', announce, { passive: true });
    return () => {
      element.removeEventListener('scroll', announce);
      if (this.element === element) this.element = null;
    };
  }

  container(): HTMLElement | null {
    return this.element;
  }

  resetScroll(): void {
    if (this.element) this.element.scrollTop = 0;
  }

  scrollToTop(): void {
    this.element?.scrollTo({ top: 0, behavior: smoothly() });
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
    const alreadyRead = isFirst && this.element !== null && this.element.scrollTop > 0;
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
