import { Component, inject, signal } from '@angular/core';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Tr } from '../../../ui/tr.ts';
import { ArtistSettingsStore } from '../artist-settings-store.ts';
import { SettingsDesk } from '../settings/settings-desk.ts';

/**
 * Replaces the secret URL of the artist's calendar feed on the second tap, and then shows the projected
 * content.
 */
@Component({
  selector: 'vl-settings-feed-renewal',
  imports: [Button, Callout, Tr],
  template: `
    @if (isRenewed()) {
      <p class="vl-p-help" role="status"><ng-content /></p>
    }
    @if (sending.error(); as text) {
      <vl-callout layout="bar" alert>{{ text }}</vl-callout>
    }
    @if (confirming()) {
      <p class="vl-warn-line" role="status">
        {{
          'Il link di prima smette di funzionare: dovrai aggiungere quello nuovo ai calendari che lo seguono.'
            | tr
        }}
      </p>
    }
    <button type="button" vl-button="danger-outline" [disabled]="sending.busy()" (click)="renew()">
      {{
        sending.busy()
          ? ('Un attimo…' | tr)
          : confirming()
            ? ('Tocca ancora per rigenerarlo' | tr)
            : ('Rigenera il link' | tr)
      }}
    </button>
  `,
  host: { class: 'vl-fields' },
})
export class FeedRenewal {
  private readonly api = inject(ArtistApi);
  private readonly store = inject(ArtistSettingsStore);
  private readonly desk = inject(SettingsDesk);
  protected readonly sending = new Mutation();
  /** True after the first tap. The next one replaces the URL. */
  protected readonly confirming = signal(false);
  readonly isRenewed = signal(false);

  protected renew(): void {
    this.isRenewed.set(false);
    if (!this.confirming()) {
      this.confirming.set(true);
      return;
    }
    this.sending.send(this.api.rotateCalendarFeed(), {
      task: msg('rigenerare il link del calendario'),
      fallback: msg('Non ho rigenerato il link. Riprova.'),
      stored: (link) => {
        this.store.setLink(link);
        this.desk.markSaved();
      },
      done: () => {
        this.confirming.set(false);
        this.isRenewed.set(true);
      },
      failed: () => this.confirming.set(false),
    });
  }
}
