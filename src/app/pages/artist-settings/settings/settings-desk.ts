import { DOCUMENT, DestroyRef, ErrorHandler, Injectable, computed, inject, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import {
  errorCode,
  isNoResponseError,
  lazyErrorText,
  lazyMutationErrorText,
} from '../../../core/http/http.ts';
import { LocaleService } from '../../../core/language/locale.ts';
import { GlobalErrors, type Task } from '../../../core/frame/global-errors.ts';
import { PendingGoogleFlow } from '../../../core/native/pending-google-flow.ts';
import { attempt, NATIVE_PLUGINS } from '../../../core/native/plugins.ts';
import { PlatformService } from '../../../core/device/platform.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { OptimisticUpdates } from '../../../core/server-state/optimistic-updates.ts';
import { DEFAULT_TIME_ZONE } from '../../../domain/dates/day-keys.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { ArtistSettingsStore } from '../artist-settings-store.ts';
import type { ActionIntent, LinkIntent, SaveIntent, SettingsChange, SheetIntent } from './intents.ts';
import type { SettingsRowContext } from './row-parts.ts';
import type { SettingsGroupId } from './settings-groups.ts';
import { settingsRows } from './settings-rows.ts';

/** The row in which a change was made. Its success or error message is shown there. */
export interface SettingsOrigin {
  readonly group: SettingsGroupId;
  readonly rowId: string;
}

export interface SettingsError extends SettingsOrigin {
  /** A function, so that the message follows a change of language. */
  readonly text: () => string;
  readonly retry: (() => void) | null;
}

export const CHECK_CONNECTION = msg('Controlla la connessione e riprova.');

/** State and actions that the settings page and its sheets share. */
@Injectable()
export class SettingsDesk {
  private readonly store = inject(ArtistSettingsStore);
  private readonly api = inject(ArtistApi);
  private readonly auth = inject(AuthService);
  private readonly back = inject(BackNavigationService);
  private readonly language = inject(LocaleService);
  private readonly isNative = inject(PlatformService).isNative;
  private readonly plugins = inject(NATIVE_PLUGINS);
  private readonly faults = inject(ErrorHandler);
  private readonly document = inject(DOCUMENT);
  private readonly pendingGoogleFlow = inject(PendingGoogleFlow);
  private readonly life = inject(DestroyRef);
  private readonly globalErrors = inject(GlobalErrors);
  private readonly switches = new OptimisticUpdates<boolean>(() => this.isShown('disponibilita'));

  readonly settings = this.store.settings;
  readonly google = computed(() => {
    const link = this.store.google();
    if (!link) return null;
    const { pullBusy, pushEvents } = link;
    return {
      ...link,
      pullBusy: this.switches.of('pullBusy') ?? pullBusy,
      pushEvents: this.switches.of('pushEvents') ?? pushEvents,
    };
  });
  readonly tz = computed(() => this.settings()?.timezone || DEFAULT_TIME_ZONE);

  readonly context = computed<SettingsRowContext | null>(() => {
    const s = this.settings();
    return s && { s, link: this.google(), tz: this.tz(), locale: this.language.locale() };
  });

  /** The group that currently shows "Saved". */
  readonly saved = signal<SettingsGroupId | null>(null);
  readonly error = signal<SettingsError | null>(null);
  /** Returns whether a group is visible. Set by the page, because phones show at most one group. */
  isShown: (group: SettingsGroupId) => boolean = () => true;
  readonly sheet = signal<SheetIntent | null>(null);
  /** Origin of the last sheet. Kept after the sheet is closed, because its request may still be in flight. */
  private sheetOrigin!: SettingsOrigin;

  run(intent: SaveIntent, origin: SettingsOrigin): void {
    this.begin();
    // `store.save` also stores the language in the account.
    if (intent.target === 'locale') this.language.setLocale(intent.body.locale, { account: false });
    this.store.save(intent, {
      stored: () => this.saved.set(origin.group),
      failed: (error) => {
        // The settings were changed elsewhere and are being reloaded. Offer no retry: the artist should see
        // the new state first.
        const isOutdated = errorCode(error) === 'STATE_CHANGED';
        this.notSaved(error, origin, isOutdated ? null : () => this.run(intent, origin));
        this.tellElsewhere(error, origin);
      },
    });
  }

  /** Saves a switch of the linked calendar at once, without waiting for other changes. */
  runLink(intent: LinkIntent, origin: SettingsOrigin): void {
    const [field, value] = Object.entries(intent.body)[0] as ['pullBusy' | 'pushEvents', boolean];
    this.begin();
    this.switches.send(field, value, this.api.updateCalendarLink(intent.body), {
      stored: (answer) => {
        const link = this.store.google();
        // Take only this field: a change of the other switch may be in flight.
        if (link) this.store.setLink({ ...link, [field]: answer[field] });
        this.saved.set(origin.group);
      },
      ...this.taskOf(origin),
      fallback: CHECK_CONNECTION,
      failed: (error) => this.notSaved(error, origin, () => this.runLink(intent, origin)),
    });
  }

  /** Clears the last message, so that an identical one is announced again. */
  private begin(): void {
    this.error.set(null);
    this.saved.set(null);
  }

  private notSaved(error: unknown, origin: SettingsOrigin, retry: (() => void) | null): void {
    const reason = lazyMutationErrorText(
      error,
      { ...this.taskOf(origin), fallback: CHECK_CONNECTION },
      this.faults,
    );
    const text = () =>
      isNoResponseError(error)
        ? reason()
        : `${translate('Non ho salvato «{label}».', { label: this.labelOf(origin) })} ${reason()}`;
    this.saved.set(null);
    this.error.set({ ...origin, text, retry });
  }

  /** Also reports a failed change as a global error if the user has left the page or the group. */
  tellElsewhere(error: unknown, origin: SettingsOrigin): void {
    if (!this.isShown(origin.group) || this.globalErrors.isLeft(this.life))
      this.globalErrors.report(this.taskOf(origin), error, `/artista/impostazioni/${origin.group}`);
  }

  private taskOf(origin: SettingsOrigin): Task {
    return { task: msg('salvare «{label}»'), values: { label: this.labelOf(origin) } };
  }

  private labelOf({ group, rowId }: SettingsOrigin): string {
    const context = this.context();
    const row = context && settingsRows(group, context).find(({ id }) => id === rowId);
    return row?.label ?? '';
  }

  complain(
    error: unknown,
    {
      origin,
      intro,
      fallback = CHECK_CONNECTION,
      retry = null,
    }: {
      origin: SettingsOrigin;
      intro?: () => string;
      fallback?: string;
      retry?: (() => void) | null;
    },
  ): void {
    const reason = lazyErrorText(error, fallback, this.faults);
    const text = () => [intro?.(), reason()].filter(Boolean).join(' ');
    this.saved.set(null);
    this.error.set({ ...origin, text, retry });
  }

  async act(action: ActionIntent['action'], origin: SettingsOrigin): Promise<void> {
    this.error.set(null);
    switch (action) {
      case 'logout':
        try {
          await this.auth.logout();
          await this.back.jump('/accedi');
        } catch {
          const text = () => translate('Non riesco a farti uscire. Controlla la connessione e riprova.');
          this.error.set({ ...origin, text, retry: null });
        }
        return;
      case 'google-connect':
        try {
          const { url } = await firstValueFrom(this.api.connectGoogleCalendar());
          await this.openExternal(url, true);
        } catch (error) {
          const intro = () => translate('Non riesco a collegare Google Calendar.');
          this.complain(error, { origin, intro, fallback: msg('Riprova tra poco.') });
        }
        return;
      case 'paypal-connect':
        try {
          const { actionUrl } = await firstValueFrom(this.api.connectPaypal());
          await this.openExternal(actionUrl, false);
        } catch (error) {
          const fallback = msg('Non riesco a collegare l’account pagamenti. Riprova tra poco.');
          this.complain(error, { origin, fallback });
        }
    }
  }

  /** Opens an external page. With `watch`, reloads the calendar link once the in-app browser is closed. */
  private async openExternal(address: string, watch: boolean): Promise<void> {
    if (!this.isNative()) {
      this.document.location.assign(address);
      return;
    }
    const { Browser } = await this.plugins.browser();
    if (watch) {
      this.pendingGoogleFlow.expect();
      await attempt(async () => {
        const finished = await Browser.addListener('browserFinished', () => {
          void finished.remove();
          this.store.refreshLink();
        });
      });
    }
    await Browser.open({ url: address });
  }

  // Sheets

  openSheet(sheet: SheetIntent, origin: SettingsOrigin): void {
    this.begin();
    this.sheetOrigin = origin;
    this.sheet.set(sheet);
  }

  closeSheet(): void {
    this.sheet.set(null);
  }

  /** Reconnects Google Calendar after Google has ended our access. */
  async linkGoogleAnew(): Promise<void> {
    this.closeSheet();
    await this.act('google-connect', this.sheetOrigin);
  }

  /** Saves a change made in a sheet. */
  save(intent: SaveIntent): void {
    this.run(intent, this.sheetOrigin);
  }

  /** Shows a change that a sheet has already saved itself. */
  markSaved(change: SettingsChange = (settings) => settings): void {
    this.store.change(change);
    this.saved.set(this.sheetOrigin.group);
  }

  async leave(): Promise<void> {
    this.closeSheet();
    await this.auth.logout();
    await this.back.jump('/');
  }
}
