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
import { API_BASE, PlatformService } from '../platform.ts';
import { STORAGE_KEYS, StorageService } from '../storage.ts';

/** How long the first page waits for its language. */
const CATALOGUE_WAIT_MS = 2000;

/** The shown language: every text that a template looks up follows it. */
export const messageStore = signal<Catalogue>(ITALIAN);
setMessageSource(messageStore);

export function showCatalogue(locale: LocaleCode, messages: Messages = new Map()): void {
  messageStore.set(locale === 'it' ? ITALIAN : { locale, messages });
}

/** Decides which language is wanted, loads its texts, shows them and remembers the choice. */
@Injectable({ providedIn: 'root' })
export class LocaleService {
  private readonly http = inject(HttpClient);
  private readonly apiBase = inject(API_BASE);
  private readonly platform = inject(PlatformService);
  private readonly storage = inject(StorageService);
  private readonly document = inject(DOCUMENT);

  /** Read before the first navigation takes it out of the address. */
  private readonly asked = this.platform.isBrowser ? this.queryLang() : null;
  private readonly chosen = signal<LocaleCode>('it');
  /** Complete catalogues only: one with gaps is loaded again the next time. */
  private readonly catalogs = new Map<LocaleCode, Messages>();
  private switchSeq = 0;
  private started?: Promise<void>;

  readonly locales = LOCALES;
  readonly names = LOCALE_NAMES;
  /** The chosen language. `lang` follows as soon as its texts are there. */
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

  /** Applies the language of the address or of the device. A slow catalogue is shown when it arrives. */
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

  /** The user's own choice: kept on the device and, unless told otherwise, in the account. */
  setLocale(locale: LocaleCode, { account = true }: { account?: boolean } = {}): void {
    this.chosen.set(locale);
    this.storage.set(STORAGE_KEYS.locale, locale);
    this.storage.remove(STORAGE_KEYS.localeLinked);
    void this.activate(locale);
    if (account) this.saveToAccount(locale);
  }

  /**
   * The account's language holds for this run, unless the device has one. An account without one gets the device's, so
   * that its mails speak like its pages, but only if somebody has picked it: a link may have been meant for others.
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

  /** Shows a language, loading it when needed. Of several switches the last one wins. */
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

  /** The language that the page's address asks for. */
  queryLang(): LocaleCode | null {
    const lang = new URLSearchParams(this.document.location.search).get('lang');
    return isLocale(lang) ? lang : null;
  }

  tr(text: string, params?: MessageParams): string {
    return translate(text, params);
  }

  /** The device keeps its choice, whatever becomes of this. */
  private saveToAccount(locale: LocaleCode): void {
    this.http.post(`${this.apiBase}/auth/locale`, { locale }).subscribe({ error: () => undefined });
  }
}
