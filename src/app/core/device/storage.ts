import { inject, Injectable, InjectionToken } from '@angular/core';
import { lazy } from '../../domain/lazy.ts';
import { PlatformService } from './platform.ts';

/** Keys of everything that is stored on the device. The native app loads exactly these when it starts. */
export const STORAGE_KEYS = {
  access: 'vellora.access',
  refresh: 'vellora.refresh',
  me: 'vellora.me',
  greeted: 'vellora.greeted',
  googleSignIn: 'vellora.google',
  locale: 'vellora.locale',
  localeLinked: 'vellora.locale.linked',
  originCity: 'vellora.origin.city',
  originAsked: 'vellora.origin.asked',
  originSource: 'vellora.origin.source',
  projectTokens: 'vellora.project.tokens',
  projectOwned: 'vellora.project.owned',
  projectSentTo: 'vellora.project.sent-to',
  projectActive: 'vellora.project.active',
  projectLocal: 'vellora.project.local',
  walkinAsked: 'vellora.walkin.asked',
  words: 'vellora.words',
  messages: 'vellora.messages',
  wizardFindPassed: 'vellora.wizard.find-passed',
  calendarTip: 'vellora.calendar.tip',
  calendarOffered: 'vellora.calendar.offered',
  preregistration: 'vellora.prereg',
  signingOut: 'vellora.signing-out',
  person: 'vellora.signed-out',
  signedIn: 'vellora.signed-in',
} as const;
type StorageKey = (typeof STORAGE_KEYS)[keyof typeof STORAGE_KEYS];

/**
 * Asynchronous storage of the native app. `StorageService` loads it once at start-up, so that pages don't
 * have to wait for it.
 */
export interface DeviceStore {
  get(key: string): Promise<string | null>;
  set(key: string, value: string): Promise<void>;
  remove(key: string): Promise<void>;
}

/** Loads the native storage. Only called in the native app. */
export const DEVICE_STORE = new InjectionToken<() => Promise<DeviceStore>>('DEVICE_STORE', {
  factory: () => () => import('./device-store.ts').then((module) => module.deviceStore),
});

/**
 * Key-value storage on the device: `localStorage` in a browser, the phone's own storage in the native app.
 * Reads are synchronous: in the native app they use a copy in memory, which `init` fills. Never throws: if
 * storage is blocked, reads return null and writes are lost.
 */
@Injectable({ providedIn: 'root' })
export class StorageService {
  private readonly platform = inject(PlatformService);
  private readonly deviceStore = lazy(inject(DEVICE_STORE));
  private readonly mirror = new Map<string, string>();
  private preload?: Promise<void>;

  /** Must have resolved before the first read. */
  init(): Promise<void> {
    if (!this.platform.isNative()) return Promise.resolve();
    return (this.preload ??= this.fillMirror());
  }

  get(key: StorageKey): string | null {
    if (this.platform.isServer) return null;
    if (this.platform.isNative()) return this.mirror.get(key) ?? null;
    try {
      return localStorage.getItem(key);
    } catch {
      return null;
    }
  }

  set(key: StorageKey, value: string): void {
    if (this.platform.isNative()) {
      this.mirror.set(key, value);
      this.write((store) => store.set(key, value));
    } else {
      this.inBrowser(() => localStorage.setItem(key, value));
    }
  }

  remove(key: StorageKey): void {
    if (this.platform.isNative()) {
      this.mirror.delete(key);
      this.write((store) => store.remove(key));
    } else {
      this.inBrowser(() => localStorage.removeItem(key));
    }
  }

  /** Returns null if the value is missing or isn't valid JSON. Doesn't check the value's type. */
  getJson<T>(key: StorageKey): T | null {
    const text = this.get(key);
    if (text === null) return null;
    try {
      return JSON.parse(text) as T;
    } catch {
      return null;
    }
  }

  setJson(key: StorageKey, value: unknown): void {
    this.set(key, JSON.stringify(value));
  }

  private async fillMirror(): Promise<void> {
    await Promise.allSettled(
      Object.values(STORAGE_KEYS).map(async (key) => {
        const store = await this.deviceStore();
        const value = await store.get(key);
        if (value !== null) this.mirror.set(key, value);
      }),
    );
  }

  /** Doesn't wait for the device, because `mirror` already has the new value. */
  private write(change: (store: DeviceStore) => Promise<void>): void {
    this.deviceStore()
      .then(change)
      .catch(() => undefined);
  }

  private inBrowser(change: () => void): void {
    if (this.platform.isServer) return;
    try {
      change();
    } catch {
      // Storage is full or blocked: the value is lost.
    }
  }
}
