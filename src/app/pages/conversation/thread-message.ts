import { Component, booleanAttribute, input, output } from '@angular/core';
import { RouterLink } from '@angular/router';
import { imageSrcset } from '../../domain/pictures/image-sizes.ts';
import { Button } from '../../ui/button.ts';
import { Tr } from '../../ui/tr.ts';
import type { TimelineEntry } from './timeline.ts';

/** The images of a message, and the index of the one that was tapped. */
export interface OpenedAttachment {
  readonly urls: readonly string[];
  readonly index: number;
}

/** One row of a conversation: a message or an event. */
@Component({
  selector: 'vl-thread-message',
  imports: [Button, RouterLink, Tr],
  templateUrl: './thread-message.html',
  styleUrl: './thread-message.css',
  host: { '[class]': 'hostClass()' },
})
export class ThreadMessage {
  readonly entry = input.required<TimelineEntry>();
  /** Path of the project's page, where the user can respond to an event. */
  readonly projectPath = input.required<string>();
  /** Opens images in the page's own viewer instead of a new tab. */
  readonly viewer = input(false, { transform: booleanAttribute });
  readonly openAttachment = output<OpenedAttachment>();
  /** Retries this message and those waiting behind it. */
  readonly retry = output();

  protected readonly srcset = imageSrcset;

  /** Hides an image that the browser can't display. Some phones take photos in such formats. */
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
