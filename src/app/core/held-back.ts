import { DOCUMENT, DestroyRef, inject, signal } from '@angular/core';
import { UndoTime } from '../ui/undo-time.ts';
import { PlatformService } from './platform.ts';

/** Something that the page already shows as done, and that can still be taken back. */
export interface HeldBackAction {
  /** What the undo bar says. */
  readonly label: string;
  readonly send: () => void;
  /** Sends it as a request that outlives the page. */
  readonly sendOnUnload: () => void;
  readonly undo: () => void;
}

/**
 * Sends an action only when nobody can take it back any more: when its time is up, when the next one begins,
 * when the page is left or closed. Created while its page is being created.
 */
export class HeldBack {
  private readonly held = signal<HeldBackAction | null>(null);
  readonly pending = this.held.asReadonly();
  private readonly document = inject(DOCUMENT);
  private readonly time = new UndoTime();

  constructor() {
    const window = this.document.defaultView;
    const sendOnUnload = () => this.take()?.sendOnUnload();
    window?.addEventListener('pagehide', sendOnUnload);
    // A phone stops a page that isn't in front, and may throw it out without another word.
    const isPhone = inject(PlatformService).isTouchPrimary();
    const sendInTime = () => isPhone && this.document.visibilityState === 'hidden' && this.flush();
    this.document.addEventListener('visibilitychange', sendInTime);
    inject(DestroyRef).onDestroy(() => {
      window?.removeEventListener('pagehide', sendOnUnload);
      this.document.removeEventListener('visibilitychange', sendInTime);
      this.flush();
    });
  }

  hold(action: HeldBackAction): void {
    this.flush();
    this.held.set(action);
    this.time.start(this.document, () => this.flush());
  }

  undo(): void {
    this.take()?.undo();
  }

  flush(): void {
    this.take()?.send();
  }

  private take(): HeldBackAction | null {
    this.time.stop();
    const action = this.held();
    this.held.set(null);
    return action;
  }
}

/** Which rows a page leaves out: those that are being taken away, or will be unless somebody thinks better of it. */
export class HiddenRows {
  private readonly ids = signal<ReadonlySet<string>>(new Set());

  has(id: string): boolean {
    return this.ids().has(id);
  }

  hide(id: string): void {
    this.ids.update((ids) => new Set([...ids, id]));
  }

  show(id: string): void {
    this.ids.update((ids) => new Set([...ids].filter((other) => other !== id)));
  }
}
