import { HttpClient } from '@angular/common/http';
import { computed, DOCUMENT, inject, Injectable, signal } from '@angular/core';
import { isLocale, LOCALE_NAMES, LOCALE_TAGS, type LocaleCode, LOCALES } from '../../domain/locales.ts';
import {
  type Catalogue,
  ITALIAN,
  type MessageParams,
  type Messages,
  setMessageSource,
  translate,
} from '../../domain/translate.ts';
import { loadCatalogue } from './catalogues.ts';
import { API_BASE, PlatformService } from '../device/platform.ts';
import { STORAGE_KEYS, StorageService } from '../device/storage.ts';

/** How long the first page waits for its translations. */
const CATALOGUE_WAIT_MS = 2000;

/** The active translation catalogue. Translated text in templates updates with it. */
export const messageStore = signal<Catalogue>(ITALIAN);
setMessageSource(messageStore);

export function showCatalogue(locale: LocaleCode, messages: Messages = new Map()): void {
  messageStore.set(locale === 'it' ? ITALIAN : { locale, messages });
}

/** Determines the user's language, loads its translations and stores the choice. */
@Injectable({ providedIn: 'root' })
export class LocaleService {
  private readonly http = inject(HttpClient);
  private readonly apiBase = inject(API_BASE);
  private readonly platform = inject(PlatformService);
  private readonly storage = inject(StorageService);
  private readonly document = inject(DOCUMENT);

  /** The language in the URL's `lang` parameter, which the first navigation removes. */
  private readonly asked = this.platform.isBrowser ? this.queryLang() : null;
  private readonly chosen = signal<LocaleCode>('it');
  /** Loaded catalogues. Incomplete ones aren't kept, so they are loaded again next time. */
  private readonly catalogs = new Map<LocaleCode, Messages>();
  private switchSeq = 0;
  private started?: Promise<void>;

  readonly locales = LOCALES;
  readonly names = LOCALE_NAMES;
  /** The chosen language. `lang` follows once its translations are loaded. */
  readonly locale = this.chosen.asReadonly();
  readonly lang = computed(() => messageStore().locale);
  readonly tag = computed(() => LOCALE_TAGS[this.lang()]);

  constructor() {
    this.document.documentElement.lang = 'it';
  }

  init(): Promise<void> {
    if (!this.platform.isBrowser) return Promise.resolve();
    return (this.started ??= this.restore());
  }

  /**
   * Applies the language from the URL or from the device. If its translations are slow, the page starts in
   * Italian and changes when they arrive.
   */
  async restore(): Promise<void> {
    const kept = this.storage.get(STORAGE_KEYS.locale);
    if (this.asked && this.asked !== kept) {
      this.storage.set(STORAGE_KEYS.locale, this.asked);
      this.storage.set(STORAGE_KEYS.localeLinked, '1');
    }
    const wanted = this.asked ?? kept;
    if (!isLocale(wanted) || wanted === 'it') return;
    this.chosen.set(wanted);
    const patience = new Promise<void>((resolve) => setTimeout(resolve, CATALOGUE_WAIT_MS));
    await Promise.race([this.activate(wanted), patience]);
  }

  /**
   * Applies the user's choice, and stores it on the device and in the account. With `account: false`, only on
   * the device.
   */
  setLocale(locale: LocaleCode, { account = true }: { account?: boolean } = {}): void {
    this.chosen.set(locale);
    this.storage.set(STORAGE_KEYS.locale, locale);
    this.storage.remove(STORAGE_KEYS.localeLinked);
    void this.activate(locale);
    if (account) this.saveToAccount(locale);
  }

  /**
   * Applies the account's language until the page is reloaded, unless one is stored on the device. An account
   * without a language gets the device's, so that emails match the app. A language that came with a link
   * isn't saved to the account, because the link may have been meant for another user.
   */
  adoptFromAccount(locale: LocaleCode | null): void {
    const onDevice = this.storage.get(STORAGE_KEYS.locale);
    if (isLocale(onDevice)) {
      if (!locale && !this.storage.get(STORAGE_KEYS.localeLinked)) this.saveToAccount(onDevice);
      return;
    }
    if (!isLocale(locale)) return;
    this.chosen.set(locale);
    void this.activate(locale);
  }

  /**
   * Switches to a language, after loading its translations if necessary. If calls overlap, the last one wins.
   */
  async activate(locale: LocaleCode): Promise<void> {
    if (!this.platform.isBrowser) return;
    const turn = ++this.switchSeq;
    const known = locale === 'it' ? ITALIAN.messages : this.catalogs.get(locale);
    if (known) {
      this.show(locale, known);
      return;
    }
    const { messages, failed } = await loadCatalogue(locale);
    if (failed.length === 0) this.catalogs.set(locale, messages);
    if (turn === this.switchSeq) this.show(locale, messages);
  }

  show(locale: LocaleCode, messages: Messages): void {
    showCatalogue(locale, messages);
    this.document.documentElement.lang = locale;
  }

  /** Returns the language in the URL's `lang` parameter. Null if it is missing or unknown. */
  queryLang(): LocaleCode | null {
    const lang = new URLSearchParams(this.document.location.search).get('lang');
    return isLocale(lang) ? lang : null;
  }

  tr(text: string, params?: MessageParams): string {
    return translate(text, params);
  }

  /** Ignores errors, because the device has stored the choice anyway. */
  private saveToAccount(locale: LocaleCode): void {
    this.http.post(`${this.apiBase}/auth/locale`, { locale }).subscribe({ error: () => undefined });
  }
}
