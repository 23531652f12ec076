import { Component, booleanAttribute, input, output } from '@angular/core';
import { RouterLink } from '@angular/router';
import { pictureSrcset } from '../../domain/picture-sizes.ts';
import { Button } from '../../ui/button.ts';
import { Tr } from '../../ui/tr.ts';
import type { TimelineEntry } from './timeline.ts';

/** Pictures of one message, and which of them was pressed. */
export interface OpenedAttachment {
  readonly urls: readonly string[];
  readonly index: number;
}

/** One row of a conversation: what somebody wrote, or something that happened. */
@Component({
  selector: 'vl-thread-message',
  imports: [Button, RouterLink, Tr],
  templateUrl: './thread-message.html',
  styleUrl: './thread-message.css',
  host: { '[class]': 'hostClass()' },
})
export class ThreadMessage {
  readonly entry = input.required<TimelineEntry>();
  /** Where what happened can be answered. */
  readonly projectPath = input.required<string>();
  /** Pictures open in the page's own viewer, not in a new window. */
  readonly viewer = input(false, { transform: booleanAttribute });
  readonly openAttachment = output<OpenedAttachment>();
  /** Sends it again, and what waits behind it. */
  readonly retry = output();

  protected readonly srcset = pictureSrcset;

  /** Some phones take photos that browsers can't show. */
  protected hideUnreadable(event: Event): void {
    (event.target as HTMLImageElement).style.visibility = 'hidden';
  }

  protected hostClass(): string {
    const entry = this.entry();
    if (entry.kind === 'event') return 'event';
    const side = entry.mine ? 'mine' : 'theirs';
    return entry.delivery ? `${side} is-${entry.delivery.state}` : side;
  }
}
