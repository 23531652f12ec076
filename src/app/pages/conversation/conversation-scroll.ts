import { Injectable, Injector, afterNextRender, inject } from '@angular/core';
import { ScrollService } from '../../core/navigation/scroll.ts';

/** Somebody who reads further up than this isn't pulled down by a new message. */
const NEAR_END_PX = 160;

/** Moves the frame's scroll container, in which a conversation lies. */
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

  /** Keeps the end in sight when the keyboard takes its room; the answer stops that. */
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

  /** Runs a change above what is being read, which stays where it is. */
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
