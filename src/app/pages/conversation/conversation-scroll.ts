import { Injectable, Injector, afterNextRender, inject } from '@angular/core';
import { ScrollService } from '../../core/navigation/scroll.ts';

/** Maximum distance from the end at which a new message scrolls the conversation down. */
const NEAR_END_PX = 160;

/** Scrolls a conversation. Its scroll container belongs to the app frame. */
@Injectable({ providedIn: 'root' })
export class ConversationScroll {
  private readonly scroll = inject(ScrollService);
  private readonly injector = inject(Injector);

  nearEnd(): boolean {
    const container = this.scroll.container();
    return !container || this.distanceToEnd(container) < NEAR_END_PX;
  }

  toEnd(): void {
    this.afterRender((container) => (container.scrollTop = container.scrollHeight));
  }

  /** Keeps the end in view when the on-screen keyboard opens. Returns a function that stops this. */
  followKeyboard(): () => void {
    const container = this.scroll.container();
    if (!container || typeof ResizeObserver === 'undefined') return () => undefined;
    let height = container.clientHeight;
    const observer = new ResizeObserver(() => {
      const shrunkBy = height - container.clientHeight;
      height = container.clientHeight;
      if (shrunkBy > 0 && this.distanceToEnd(container) < NEAR_END_PX + shrunkBy) {
        container.scrollTop = container.scrollHeight;
      }
    });
    observer.observe(container);
    return () => observer.disconnect();
  }

  /** Calls `change`, which adds messages above the visible ones, and keeps the visible ones in place. */
  keepPlace(change: () => void): void {
    const container = this.scroll.container();
    const below = container ? container.scrollHeight - container.scrollTop : 0;
    change();
    this.afterRender((drawn) => (drawn.scrollTop = drawn.scrollHeight - below));
  }

  private distanceToEnd({ scrollHeight, scrollTop, clientHeight }: HTMLElement): number {
    return scrollHeight - scrollTop - clientHeight;
  }

  private afterRender(move: (container: HTMLElement) => void): void {
    afterNextRender(
      () => {
        const container = this.scroll.container();
        if (container) move(container);
      },
      { injector: this.injector },
    );
  }
}
