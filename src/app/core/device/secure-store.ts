import { registerPlugin } from '@capacitor/core';

/** The phone's keystore: Android Keystore, iOS Keychain. Works like the preferences, but encrypted. */
export interface SecureStorePlugin {
  get(options: { key: string }): Promise<{ value: string | null }>;
  set(options: { key: string; value: string }): Promise<void>;
  remove(options: { key: string }): Promise<void>;
}

/** Fallback where there is no keystore. Keeps secrets only in memory, so they are lost when the page closes. */
class MemoryStore implements SecureStorePlugin {
  private readonly values = new Map<string, string>();

  get({ key }: { key: string }): Promise<{ value: string | null }> {
    return Promise.resolve({ value: this.values.get(key) ?? null });
  }

  set({ key, value }: { key: string; value: string }): Promise<void> {
    this.values.set(key, value);
    return Promise.resolve();
  }

  remove({ key }: { key: string }): Promise<void> {
    this.values.delete(key);
    return Promise.resolve();
  }
}

export const SecureStore = registerPlugin<SecureStorePlugin>('SecureStore', { web: () => new MemoryStore() });
