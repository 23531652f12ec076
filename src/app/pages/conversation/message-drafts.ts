import { Injectable, type WritableSignal, inject, signal } from '@angular/core';
import { AuthService } from '../../core/session/auth.ts';

/** What is typed but not sent, so that it is still there when somebody comes back to a conversation. */
@Injectable({ providedIn: 'root' })
export class MessageDrafts {
  private readonly drafts = new Map<string, WritableSignal<string>>();

  constructor() {
    inject(AuthService).events.subscribe(() => this.drafts.clear());
  }

  of(conversation: string): WritableSignal<string> {
    const draft = this.drafts.get(conversation) ?? signal('');
    this.drafts.set(conversation, draft);
    return draft;
  }
}
