import { DOCUMENT, Injectable, inject } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import { type Observable, Subject } from 'rxjs';
import { PlatformService } from './platform.ts';

/** The frame's scroll container, the only element that scrolls a page. */
@Injectable({ providedIn: 'root' })
export class ScrollService {
  private readonly document = inject(DOCUMENT);
  private readonly router = inject(Router);
  private readonly isBrowser = inject(PlatformService).isBrowser;
  private readonly scrolled = new Subject<HTMLElement>();
  private element: HTMLElement | null = null;
  private isFirstPage = true;

  readonly scroll$: Observable<HTMLElement> = this.scrolled.asObservable();

  constructor() {
    this.router.events.subscribe((event) => {
      if (event instanceof NavigationEnd)
        this.startPage(this.router.parseUrl(event.urlAfterRedirects).fragment);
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
    this.element?.scrollTo({ top: 0, behavior: 'smooth' });
  }

  scrollToId(id: string, smooth = false): void {
    if (!this.isBrowser) return;
    this.document
      .getElementById(id)
      ?.scrollIntoView({ block: 'start', behavior: smooth ? 'smooth' : 'auto' });
  }

  /** Brings the field that is being typed into back into view, once the keyboard has taken its room. */
  revealFocused(): void {
    const focused = this.document.activeElement;
    if (focused && this.element?.contains(focused)) {
      focused.scrollIntoView({ block: 'center', behavior: 'smooth' });
    }
  }

  private startPage(fragment: string | null): void {
    // A page that came finished from the server may have been read before the app woke up.
    const alreadyRead = this.isFirstPage && this.element !== null && this.element.scrollTop > 0;
    this.isFirstPage = false;
    if (!this.isBrowser || alreadyRead) return;

    this.resetScroll();
    // The new page is drawn on the next turn.
    if (fragment) setTimeout(() => this.scrollToId(fragment));
  }
}
