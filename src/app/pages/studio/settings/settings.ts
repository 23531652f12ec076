import { Component, ErrorHandler, computed, inject, input, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { wordedFailure } from '../../../core/http.ts';
import { Wishes } from '../../../core/wishes.ts';
import { msg } from '../../../domain/translate.ts';
import { Callout } from '../../../ui/callout.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { studioSettingPatch, studioSettingToggles } from '../../../ui/studio-toggles.ts';
import { type ToggleChange, type ToggleItem, ToggleListCard } from '../../../ui/toggle-list-card.ts';
import { Tr } from '../../../ui/tr.ts';
import { StudioLoadError } from '../load-error.ts';
import { studioPageContext } from '../page-context.ts';
import { studioNotificationItems } from './notification-rows.ts';

/** What a studio does, and what it tells its team. Each switch is saved at once. */
@Component({
  selector: 'vl-page-studio-impostazioni',
  imports: [Callout, LoadingRow, SectionTitle, StudioLoadError, ToggleListCard, Tr],
  templateUrl: './settings.html',
  styles: `
    /* On a phone the second group follows the first one. */
    @media (max-width: 1023px) {
      vl-section-title {
        margin-top: 14px;
      }
    }
  `,
  host: { class: 'vl-page' },
})
export class StudioSettingsPage {
  readonly id = input.required<string>();

  private readonly api = inject(StudiosApi);
  private readonly faults = inject(ErrorHandler);
  private readonly wishes = new Wishes<boolean>();
  protected readonly context = studioPageContext(this.id);

  protected readonly switches = computed(() => {
    const studio = this.context.studio();
    return studio && this.wished(studioSettingToggles(studio.preferences));
  });
  protected readonly notifications = computed(() => {
    const studio = this.context.studio();
    return studio && this.wished(studioNotificationItems(studio.notificationsOff));
  });
  protected readonly failures = {
    switches: signal<(() => string) | null>(null),
    notifications: signal<(() => string) | null>(null),
  };
  /** Each one sends the whole list of notifications, so they follow one another. */
  private lastSave: Promise<unknown> = Promise.resolve();

  protected flipSwitch({ id, value }: ToggleChange): void {
    const patch = studioSettingPatch(id, value);
    if (!patch) return;
    this.failures.switches.set(null);
    this.wishes.send(this.wishId(id), value, this.api.savePreferences(this.id(), patch), {
      stored: (answer) => this.context.store.take(answer, patch),
      failed: (error) => this.complain('switches', error),
    });
  }

  protected flipNotification({ id, value }: ToggleChange): void {
    const studioId = this.id();
    this.failures.notifications.set(null);
    const save = this.lastSave.then(() => {
      // The list as it is by then, unless another studio is shown.
      const notificationsOff = this.off(studioId) ?? offAtTap ?? [];
      return firstValueFrom(this.api.savePreferences(studioId, { notificationsOff }));
    });
    this.lastSave = save.catch(() => undefined);
    this.wishes.send(this.wishId(id), value, save, {
      stored: (answer) => this.context.store.take(answer, { notificationsOff: answer.notificationsOff }),
      failed: (error) => this.complain('notifications', error),
    });
    const offAtTap = this.off(studioId);
  }

  private off(studioId: string) {
    if (this.context.studio()?.id !== studioId) return null;
    return this.notifications()?.flatMap(({ id, on }) => (on ? [] : id)) ?? null;
  }

  /** As they were flipped, also before the server has it. */
  private wished<T extends ToggleItem>(items: readonly T[]): T[] {
    return items.map((item) => ({ ...item, on: this.wishes.of(this.wishId(item.id)) ?? item.on }));
  }

  private wishId(id: string): string {
    return `${this.id()} ${id}`;
  }

  private complain(group: keyof typeof this.failures, error: unknown): void {
    const fallback = msg('Il cambio non è stato salvato. Controlla la connessione e riprova.');
    this.failures[group].set(wordedFailure(error, fallback, this.faults));
  }
}
