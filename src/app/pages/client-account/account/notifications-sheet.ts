import { Component, computed, inject, input, output } from '@angular/core';
import { tap } from 'rxjs';
import type {
  Account,
  ClientNotificationKind,
  NotificationSettings,
} from '../../../../../contract/account.ts';
import { AccountApi } from '../../../core/api/account-api.ts';
import { OptimisticUpdates } from '../../../core/server-state/optimistic-updates.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { withMember } from '../../../domain/changes.ts';
import { msg } from '../../../domain/translate.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Toggle, ToggleRow } from '../../../ui/toggle.ts';
import { Tr } from '../../../ui/tr.ts';
import { type NotificationItem, countNotifications, notificationItems } from './notification-choices.ts';

@Component({
  selector: 'vl-account-notifications-sheet',
  imports: [ErrorState, ListGroup, ListRow, LoadingRow, Sheet, SheetTitle, Toggle, ToggleRow, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Cosa mi avvisa' | tr }}</vl-sheet-title>
      <p class="vl-p-help">
        {{ 'Scegli cosa ti scrivo. Password, account e appuntamenti confermati arrivano comunque.' | tr }}
      </p>
      @if (settings.value()) {
        <div class="fields">
          <vl-list-group>
            @for (item of items(); track item.key) {
              <div vl-list-row pad="13x14" [noBorder]="$last">
                <vl-toggle-row font="sheet" [label]="item.label | tr" [sub]="item.sub | tr">
                  <button vl-toggle [checked]="item.on" (checkedChange)="set(item.key, $event)"></button>
                </vl-toggle-row>
              </div>
            }
          </vl-list-group>
          @if (updates.error(); as failure) {
            <p class="error" role="alert">{{ failure }}</p>
          }
        </div>
      } @else if (settings.busy()) {
        <vl-loading-row [label]="'Carico le notifiche' | tr" />
      } @else {
        <vl-error-state
          class="fields"
          [heading]="'Le notifiche non si sono caricate' | tr"
          (retry)="settings.load()"
        />
      }
    </vl-sheet>
  `,
  styleUrl: './sheets.css',
  styles: 'vl-toggle-row { flex: 1; }',
})
export class AccountNotificationsSheet {
  readonly account = input.required<ServerResource<Account>>();
  readonly closed = output();

  private readonly api = inject(AccountApi);
  protected readonly settings = new ServerResource<NotificationSettings>(() =>
    this.api.notificationSettings().pipe(tap((settings) => this.count(notificationItems(settings)))),
  );
  protected readonly updates = new OptimisticUpdates<boolean>();
  protected readonly items = computed(() =>
    notificationItems(this.settings.value()).map((item) => ({
      ...item,
      on: this.updates.of(item.key) ?? item.on,
    })),
  );

  protected set(key: ClientNotificationKind, on: boolean): void {
    const before = this.items().flatMap((item) => (item.on ? [] : item.key));
    const off = withMember(before, key, !on);
    this.updates.send(key, on, this.api.saveNotificationSettings({ off, from: { off: before } }), {
      // Take only this item from the response. Other changes may be in flight, and their responses can arrive
      // in any order.
      stored: (answer) =>
        this.settings.update((settings) => ({
          ...settings,
          items: [
            ...settings.items.filter((item) => item.key !== key),
            ...answer.items.filter((item) => item.key === key),
          ],
        })),
      task: msg('salvare quali email ricevi'),
      fallback: msg('La scelta non si è salvata. Controlla la connessione e riprova.'),
      failed: () => this.count(this.items()),
    });
    this.count(this.items());
  }

  /** Updates the count in the account's row behind the sheet. */
  private count(items: readonly NotificationItem[]): void {
    this.account().update((account) => ({ ...account, notifications: countNotifications(items) }));
  }
}
