import { Injectable, type WritableSignal, inject, signal } from '@angular/core';
import { AuthService } from '../../core/session/auth.ts';

interface MessageDraft {
  readonly text: WritableSignal<string>;
  /** Addresses of photos that are uploaded already. */
  readonly photos: WritableSignal<readonly string[]>;
}

/** What is written but not sent, so that it is still there when somebody comes back to it. */
@Injectable({ providedIn: 'root' })
export class MessageDrafts {
  private readonly drafts = new Map<string, MessageDraft>();

  constructor() {
    inject(AuthService).events.subscribe(() => this.drafts.clear());
  }

  of(key: string): MessageDraft {
    const draft = this.drafts.get(key) ?? { text: signal(''), photos: signal([]) };
    this.drafts.set(key, draft);
    return draft;
  }

  /** It has been sent: a photo that still arrives for it doesn't become a part of the next one. */
  finish(key: string): void {
    const draft = this.of(key);
    draft.text.set('');
    draft.photos.set([]);
    this.drafts.delete(key);
  }
}
