import {
  Component,
  DOCUMENT,
  type Signal,
  afterRenderEffect,
  computed,
  effect,
  inject,
  input,
  signal,
  untracked,
} from '@angular/core';
import { takeUntilDestroyed, toSignal } from '@angular/core/rxjs-interop';
import { Router, RouterLink } from '@angular/router';
import { fromEvent, map } from 'rxjs';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { PlatformService } from '../../../core/device/platform.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { pathOf } from '../../../core/navigation/route-meta.ts';
import { ScrollService } from '../../../core/navigation/scroll.ts';
import { InPageHistory } from '../../../core/navigation/in-page-history.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Chevron } from '../../../ui/chevron.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { IconTile } from '../../../ui/icon-tile.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import type { SettingRowChange } from '../../../ui/settings-row-model.ts';
import { SettingsRows } from '../../../ui/settings-rows.ts';
import { Tr } from '../../../ui/tr.ts';
import { ArtistSettingsStore } from '../artist-settings-store.ts';
import { HoursCheck } from '../hours/hours-check.ts';
import { HoursSheet } from '../hours/hours-sheet.ts';
import { OutsideSheet } from '../hours/outside-sheet.ts';
import { SettingsSheets } from '../sheets/settings-sheets.ts';
import type { SettingsIntent } from './intents.ts';
import { SettingsDesk } from './settings-desk.ts';
import { groupOf, SETTINGS_GROUPS, SETTINGS_INTRO, type SettingsGroupId } from './settings-groups.ts';
import { intentFor, settingsRows } from './settings-rows.ts';

const LIST_PATH = '/artista/impostazioni';

/**
 * The artist's settings. Phones show a list of groups and one page per group, wide screens show all groups at
 * once.
 */
@Component({
  selector: 'vl-page-artist-impostazioni',
  imports: [
    BadgeLabel,
    Button,
    Chevron,
    ErrorState,
    HoursSheet,
    IconTile,
    ListGroup,
    ListRow,
    LoadingRow,
    OutsideSheet,
    RouterLink,
    SettingsRows,
    SettingsSheets,
    Tr,
  ],
  templateUrl: './settings-page.html',
  styleUrl: './settings-page.css',
  host: { class: 'vl-page' },
  providers: [SettingsDesk, HoursCheck],
})
export class ArtistSettingsPage {
  /** Name of the group in the URL. */
  readonly gruppo = input<string>();

  private readonly store = inject(ArtistSettingsStore);
  private readonly router = inject(Router);
  private readonly back = inject(BackNavigationService);
  private readonly scroll = inject(ScrollService);
  private readonly document = inject(DOCUMENT);
  private readonly platform = inject(PlatformService);
  protected readonly desk = inject(SettingsDesk);
  protected readonly hours = inject(HoursCheck);

  protected readonly intro = SETTINGS_INTRO;
  protected readonly groups = SETTINGS_GROUPS;
  protected readonly group = computed(() => groupOf(this.gruppo()));
  /** Settings loaded on an earlier visit stay visible while they are reloaded. */
  protected readonly resource = new ServerResource(() => this.store.load());
  protected readonly wide = watchWidth();
  /** All groups on a wide screen, otherwise only the open one. */
  protected readonly blocks = computed(() => {
    const group = this.group();
    return this.wide() ? SETTINGS_GROUPS : group ? [group] : [];
  });
  protected readonly expanded = signal<string | null>(null);

  protected readonly rows = computed(() => {
    const context = this.desk.context();
    return context && new Map(this.blocks().map(({ id }) => [id, settingsRows(id, context)]));
  });

  constructor() {
    new InPageHistory();
    this.desk.isShown = (group) => this.blocks().some(({ id }) => id === group);
    effect(() => {
      const text = this.gruppo();
      const isUnknown = Boolean(text) && !this.group();
      untracked(() => {
        if (!this.wide()) this.startGroup();
        if (isUnknown) void this.router.navigateByUrl(LIST_PATH, { replaceUrl: true });
      });
    });
    const section = computed(() => (this.wide() && this.rows() ? this.group()?.id : undefined));
    afterRenderEffect(() => {
      const id = section();
      if (id) this.scrollToGroup(id);
    });
    if (this.platform.isBrowser) this.watchVisibility();
  }

  protected onRow(change: SettingRowChange, group: SettingsGroupId): void {
    const intent = this.intentOf(change);
    if (!intent) return;
    const origin = { group, rowId: change.id };
    switch (intent.type) {
      case 'save':
        return this.desk.run(intent, origin);
      case 'check-hours':
        return this.hours.checkHours(() => this.intentOf(change), origin);
      case 'link':
        return this.desk.runLink(intent, origin);
      case 'local':
        this.desk.error.set(null);
        return this.store.change(intent.apply);
      case 'sheet':
        if (intent.sheet === 'hours') return this.hours.openSheet(intent.itemId);
        return this.desk.openSheet(intent, origin);
      case 'do':
        return void this.desk.act(intent.action, origin);
    }
  }

  protected rowError(group: SettingsGroupId) {
    const error = this.desk.error();
    if (!error || error.group !== group) return null;
    const row = this.rows()
      ?.get(group)
      ?.find(({ id }) => id === error.rowId);
    return row ? { id: row.id, text: error.text(), retry: error.retry !== null } : null;
  }

  protected backToList(): void {
    const origin = this.back.origin();
    if (origin === null || pathOf(origin) === LIST_PATH) this.back.back('chevron');
    else void this.router.navigateByUrl(LIST_PATH);
  }

  protected scrollToGroup(id: SettingsGroupId): void {
    const container = this.scroll.container();
    const section = this.document.getElementById(`set-${id}`);
    if (!container || !section) return;
    const distance = section.getBoundingClientRect().top - container.getBoundingClientRect().top;
    container.scrollTop += distance - 12;
    section.focus({ preventScroll: true });
  }

  private intentOf(change: SettingRowChange): SettingsIntent | null {
    const context = this.desk.context();
    return context && intentFor(change, context);
  }

  /**
   * Reloads the settings when the page becomes visible again. The user may have linked a calendar, or changed
   * something on another device.
   */
  private watchVisibility(): void {
    fromEvent(this.document, 'visibilitychange')
      .pipe(takeUntilDestroyed())
      .subscribe(() => {
        if (this.document.visibilityState === 'visible') this.resource.refresh();
      });
  }

  private startGroup(): void {
    this.expanded.set(null);
    this.desk.saved.set(null);
    this.desk.error.set(null);
  }
}

/** Whether all groups fit on one page. Always false in the mobile app. */
function watchWidth(): Signal<boolean> {
  const { isBrowser, isNative } = inject(PlatformService);
  const query = isBrowser && !isNative() ? globalThis.matchMedia?.('(min-width: 1024px)') : undefined;
  if (!query) return signal(false);
  return toSignal(fromEvent(query, 'change').pipe(map(() => query.matches)), { initialValue: query.matches });
}
