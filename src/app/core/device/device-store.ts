import { Preferences } from '@capacitor/preferences';
import { SecureStore } from './secure-store.ts';
import { type DeviceStore, STORAGE_KEYS } from './storage.ts';

const CREDENTIALS: readonly string[] = [STORAGE_KEYS.access, STORAGE_KEYS.refresh, STORAGE_KEYS.googleSignIn];

/** Credentials live in the phone's keystore, everything else in the app's private preferences. */
const placeOf = (key: string) => (CREDENTIALS.includes(key) ? SecureStore : Preferences);

export const deviceStore: DeviceStore = {
  get: async (key) => (await placeOf(key).get({ key })).value,
  set: (key, value) => placeOf(key).set({ key, value }),
  remove: (key) => placeOf(key).remove({ key }),
};
