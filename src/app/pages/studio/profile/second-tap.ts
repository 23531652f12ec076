import { DestroyRef, inject, signal } from '@angular/core';

/** So long the second tap is waited for. */
const ARM_WINDOW_MS = 5000;

/** What can't be taken back happens at the second tap on the same thing. Created while its sheet is being created. */
export class SecondTap {
  private readonly target = signal<string | null>(null);
  private timer?: ReturnType<typeof setTimeout>;

  /** The one thing that waits for it. */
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
