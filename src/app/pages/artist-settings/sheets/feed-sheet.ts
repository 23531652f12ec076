import { Component, DOCUMENT, computed, inject, input, signal } from '@angular/core';
import type { CalendarLink } from '../../../../../contract/calendar.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { ArtistSettingsStore } from '../artist-settings-store.ts';
import { SettingsDesk } from '../settings/settings-desk.ts';
import { copyText } from '../../../core/device/copy-text.ts';
import { FeedRenewal } from './feed-renewal.ts';

/** Sheet with the secret URL for subscribing to the artist's appointments in other calendars. */
@Component({
  selector: 'vl-settings-feed',
  imports: [Button, Callout, FeedRenewal, SheetTitle, Tr],
  templateUrl: './feed-sheet.html',
  styleUrl: './sheet-body.css',
  styles: `
    .address {
      padding: 12px 14px;
      border-radius: var(--vl-round);
      background: var(--vl-ground);
      color: var(--vl-cream);
      font-size: var(--vl-size-label);
      overflow-wrap: anywhere;
      user-select: all;
    }
  `,
})
export class FeedSheet {
  /** Null if it couldn't be loaded. */
  readonly link = input.required<CalendarLink | null>();

  private readonly api = inject(ArtistApi);
  private readonly store = inject(ArtistSettingsStore);
  private readonly desk = inject(SettingsDesk);
  private readonly document = inject(DOCUMENT);
  protected readonly sending = new Mutation();
  protected readonly feedText = computed(() => feedDisplay(this.link()?.feedUrl));
  protected readonly copyFailed = signal(false);

  protected async copyFeed(): Promise<void> {
    const address = this.link()?.feedUrl;
    if (!address) return;
    this.copyFailed.set(false);
    if (await copyText(this.document, address)) this.desk.closeSheet();
    else this.copyFailed.set(true);
  }

  protected reloadLink(): void {
    this.sending.send(this.api.calendarLink(), {
      task: null,
      fallback: msg('Non riesco a leggere il link adesso. Riprova tra poco.'),
      stored: (link) => this.store.setLink(link),
    });
  }
}

/** Removes the scheme from a URL. */
export function feedDisplay(address: string | undefined): string {
  return (address ?? '').trim().replace(/^[a-z][a-z\d+.-]*:\/\//i, '');
}
