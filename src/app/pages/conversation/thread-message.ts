import { Component, booleanAttribute, input, output } from '@angular/core';
import { pictureSrcset } from '../../domain/picture-sizes.ts';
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
  imports: [Tr],
  templateUrl: './thread-message.html',
  styleUrl: './thread-message.css',
  host: { '[class]': 'hostClass()' },
})
export class ThreadMessage {
  readonly entry = input.required<TimelineEntry>();
  /** Pictures open in the page's own viewer, not in a new window. */
  readonly viewer = input(false, { transform: booleanAttribute });
  readonly openAttachment = output<OpenedAttachment>();

  protected readonly srcset = pictureSrcset;

  protected hostClass(): string {
    const entry = this.entry();
    if (entry.kind === 'event') return 'event';
    return `${entry.mine ? 'mine' : 'theirs'}${entry.pending ? ' is-pending' : ''}`;
  }
}
