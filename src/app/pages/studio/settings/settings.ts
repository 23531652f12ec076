import { Component, computed, inject, input } from '@angular/core';
import type { StudioNotificationKind } from '../../../../../contract/studios.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { OptimisticUpdates } from '../../../core/server-state/optimistic-updates.ts';
import { changedFields, withMember } from '../../../domain/changes.ts';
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

const NOT_SAVED = msg('Il cambio non è stato salvato. Controlla la connessione e riprova.');

/** The studio's features and notifications. Each switch is saved at once. */
@Component({
  selector: 'vl-page-studio-impostazioni',
  imports: [Callout, LoadingRow, SectionTitle, StudioLoadError, ToggleListCard, Tr],
  templateUrl: './settings.html',
  styles: `
    /* On a phone, the second group is below the first one. */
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
  protected readonly switchUpdates = new OptimisticUpdates<boolean>();
  protected readonly notificationUpdates = new OptimisticUpdates<boolean>();
  protected readonly context = studioPageContext(this.id);

  protected readonly switches = computed(() => {
    const studio = this.context.studio();
    return studio && withUpdates(studioSettingToggles(studio.preferences), this.switchUpdates);
  });
  protected readonly notifications = computed(() => {
    const studio = this.context.studio();
    return studio && withUpdates(studioNotificationItems(studio.notificationsOff), this.notificationUpdates);
  });

  protected flipSwitch({ id, value }: ToggleChange): void {
    const patch = studioSettingPatch(id, value);
    if (!patch) return;
    this.switchUpdates.send(id, value, this.api.savePreferences(this.id(), patch), {
      stored: (answer) => this.context.store.take(answer, patch),
      task: msg('salvare le impostazioni dello studio'),
      fallback: NOT_SAVED,
    });
  }

  protected flipNotification({ id, value }: ToggleChange): void {
    const kind = id as StudioNotificationKind;
    const off = this.notifications()?.flatMap((item) => (item.on ? [] : item.id)) ?? [];
    const patch = changedFields(
      { notificationsOff: off },
      { notificationsOff: withMember(off, kind, !value) },
    );
    this.notificationUpdates.send(id, value, this.api.savePreferences(this.id(), patch), {
      stored: (answer) => {
        // Take only this kind from the response. Changes to other kinds may be in flight, and their responses
        // can arrive in any order.
        const known = this.context.studio()?.notificationsOff ?? [];
        const notificationsOff = withMember(known, kind, answer.notificationsOff.includes(kind));
        this.context.store.take({ ...answer, notificationsOff }, { notificationsOff });
      },
      task: msg('salvare quali email riceve lo studio'),
      fallback: NOT_SAVED,
    });
  }
}

/** Optimistic state: switches show their new position before the server has saved it. */
function withUpdates<T extends ToggleItem>(items: readonly T[], updates: OptimisticUpdates<boolean>): T[] {
  return items.map((item) => ({ ...item, on: updates.of(item.id) ?? item.on }));
}
