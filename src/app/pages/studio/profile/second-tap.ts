import { DestroyRef, inject, signal } from '@angular/core';

/** How long to wait for the second tap. */
const ARM_WINDOW_MS = 5000;

/**
 * Asks for a second tap on the same target before an action that can't be undone. Must be created in an
 * injection context.
 */
export class SecondTap {
  private readonly target = signal<string | null>(null);
  private timer?: ReturnType<typeof setTimeout>;

  /** The target that is waiting for its second tap. */
  readonly armed = this.target.asReadonly();

  constructor() {
    inject(DestroyRef).onDestroy(() => clearTimeout(this.timer));
  }

  on(target: string, act: () => void): void {
    const isSecond = this.target() === target;
    this.disarm();
    if (isSecond) return act();
    this.target.set(target);
    this.timer = setTimeout(() => this.target.set(null), ARM_WINDOW_MS);
  }

  disarm(): void {
    clearTimeout(this.timer);
    this.target.set(null);
  }
}
