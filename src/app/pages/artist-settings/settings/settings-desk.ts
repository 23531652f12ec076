import { DOCUMENT, DestroyRef, ErrorHandler, Injectable, computed, inject, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import { errorCode, isUnansweredError, wordedFailure, wordedLoss } from '../../../core/http.ts';
import { LocaleService } from '../../../core/language/locale.ts';
import { MissedFailures, type Task } from '../../../core/missed-failures.ts';
import { GoogleAnswer } from '../../../core/native/google-answer.ts';
import { attempt, NATIVE_PLUGINS } from '../../../core/native/plugins.ts';
import { PlatformService } from '../../../core/platform.ts';
import { AuthService } from '../../../core/session/auth.ts';
import { Wishes } from '../../../core/wishes.ts';
import { DEFAULT_TIME_ZONE } from '../../../domain/day-keys.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { ArtistSettingsStore } from '../artist-settings-store.ts';
import type { ActionIntent, LinkIntent, SaveIntent, SettingsChange, SheetIntent } from './intents.ts';
import type { SettingsRowContext } from './row-parts.ts';
import type { SettingsGroupId } from './settings-groups.ts';
import { settingsRows } from './settings-rows.ts';

/** Where a change was made: its answer and its failure show there. */
export interface SettingsOrigin {
  readonly group: SettingsGroupId;
  readonly rowId: string;
}

export interface SettingsError extends SettingsOrigin {
  /** In the language that is shown now. */
  readonly text: () => string;
  readonly retry: (() => void) | null;
}

export const CHECK_CONNECTION = msg('Controlla la connessione e riprova.');

/** What the settings page and its sheets share while they are open. */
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
  private readonly googleAnswer = inject(GoogleAnswer);
  private readonly life = inject(DestroyRef);
  private readonly missed = inject(MissedFailures);
  private readonly switches = new Wishes<boolean>(() => this.isShown('disponibilita'));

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

  /** What the rows are made of. */
  readonly context = computed<SettingsRowContext | null>(() => {
    const s = this.settings();
    return s && { s, link: this.google(), tz: this.tz(), locale: this.language.locale() };
  });

  /** The group that says that it is saved. */
  readonly saved = signal<SettingsGroupId | null>(null);
  readonly error = signal<SettingsError | null>(null);
  /** A phone shows one group, or none: the page puts its own answer here. */
  isShown: (group: SettingsGroupId) => boolean = () => true;
  readonly sheet = signal<SheetIntent | null>(null);
  /** Of the last sheet: what it has sent may be answered after it was closed. */
  private sheetOrigin!: SettingsOrigin;

  run(intent: SaveIntent, origin: SettingsOrigin): void {
    this.begin();
    // The queue saves it to the account.
    if (intent.target === 'locale') this.language.setLocale(intent.body.locale, { account: false });
    this.store.save(intent, {
      stored: () => this.saved.set(origin.group),
      failed: (error) => {
        // What was changed elsewhere is read by now: the artist decides anew.
        const isOutdated = errorCode(error) === 'STATE_CHANGED';
        this.notSaved(error, origin, isOutdated ? null : () => this.run(intent, origin));
        this.tellElsewhere(error, origin);
      },
    });
  }

  /** A switch of the linked calendar. It waits for nothing else. */
  runLink(intent: LinkIntent, origin: SettingsOrigin): void {
    const [field, value] = Object.entries(intent.body)[0] as ['pullBusy' | 'pushEvents', boolean];
    this.begin();
    this.switches.send(field, value, this.api.updateCalendarLink(intent.body), {
      stored: (answer) => {
        const link = this.store.google();
        // The other switch may be on its way.
        if (link) this.store.setLink({ ...link, [field]: answer[field] });
        this.saved.set(origin.group);
      },
      ...this.taskOf(origin),
      fallback: CHECK_CONNECTION,
      failed: (error) => this.notSaved(error, origin, () => this.runLink(intent, origin)),
    });
  }

  /** What was said of the last change goes, so that the same answer is said again. */
  private begin(): void {
    this.error.set(null);
    this.saved.set(null);
  }

  private notSaved(error: unknown, origin: SettingsOrigin, retry: (() => void) | null): void {
    const reason = wordedLoss(error, { ...this.taskOf(origin), fallback: CHECK_CONNECTION }, this.faults);
    const text = () =>
      isUnansweredError(error)
        ? reason()
        : `${translate('Non ho salvato «{label}».', { label: this.labelOf(origin) })} ${reason()}`;
    this.saved.set(null);
    this.error.set({ ...origin, text, retry });
  }

  /** For whoever has left the page or the group: what was changed there isn't saved. */
  tellElsewhere(error: unknown, origin: SettingsOrigin): void {
    if (!this.isShown(origin.group) || this.missed.isLeft(this.life))
      this.missed.tellOf(this.taskOf(origin), error, `/artista/impostazioni/${origin.group}`);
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
    const reason = wordedFailure(error, fallback, this.faults);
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

  /** Leaves for a page of somebody else's. `watch`: what is done there changes the calendar's link. */
  private async openExternal(address: string, watch: boolean): Promise<void> {
    if (!this.isNative()) {
      this.document.location.assign(address);
      return;
    }
    const { Browser } = await this.plugins.browser();
    if (watch) {
      this.googleAnswer.expect();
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

  /** Links a calendar anew that Google has cut off. */
  async linkGoogleAnew(): Promise<void> {
    this.closeSheet();
    await this.act('google-connect', this.sheetOrigin);
  }

  /** Sends what a sheet asks for through the queue. */
  save(intent: SaveIntent): void {
    this.run(intent, this.sheetOrigin);
  }

  /** A sheet has saved the change itself. */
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
