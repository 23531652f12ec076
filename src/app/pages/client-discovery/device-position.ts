import { DOCUMENT, inject, Injectable } from '@angular/core';
import { PlatformService } from '../../core/device/platform.ts';
import { STORAGE_KEYS, StorageService } from '../../core/device/storage.ts';
import { NATIVE_PLUGINS } from '../../core/native/plugins.ts';

export interface GeoPoint {
  readonly lat: number;
  readonly lng: number;
}

/** `off`: the phone's location services are switched off. */
export type PositionFailure = 'denied' | 'off' | 'unavailable';

interface FindOptions {
  /** Whether the client has asked to be located. If not, the permission is requested only once per device. */
  readonly isAskedFor: boolean;
}

/** Only the city is needed, so a cached and imprecise position will do. */
const POSITION_OPTIONS = { enableHighAccuracy: false, maximumAge: 30 * 60_000, timeout: 10_000 };

/** Timeout for a client who ignores the browser's permission prompt, which never times out itself. */
const WEB_POSITION_WATCHDOG_MS = 30_000;

const PERMISSION_DENIED = 1;
/** Error codes of the Geolocation plugin: permission denied, or restricted on this phone. */
const DENIED_CODES = ['OS-PLUG-GLOC-0003', 'OS-PLUG-GLOC-0008'];
/** Location services are off, the client refused to turn them on, or the network is off as well. */
const OFF_CODES = ['OS-PLUG-GLOC-0007', 'OS-PLUG-GLOC-0009', 'OS-PLUG-GLOC-0017'];

/** Gets the device's position from the phone or the browser. Never rejects: a failure is a return value. */
@Injectable({ providedIn: 'root' })
export class DevicePosition {
  private readonly geolocation = inject(DOCUMENT).defaultView?.navigator.geolocation;
  private readonly permissions = inject(DOCUMENT).defaultView?.navigator.permissions;
  private readonly plugins = inject(NATIVE_PLUGINS);
  private readonly platform = inject(PlatformService);
  private readonly storage = inject(StorageService);

  find({ isAskedFor }: FindOptions): Promise<GeoPoint | PositionFailure> {
    return this.platform.isNative() ? this.nativePosition(isAskedFor) : this.webPosition(isAskedFor);
  }

  private async nativePosition(isAskedFor: boolean): Promise<GeoPoint | PositionFailure> {
    try {
      if (!(await this.phoneAllows(isAskedFor))) return 'denied';
    } catch {
      return 'off';
    }
    try {
      const { Geolocation } = await this.plugins.geolocation();
      const { coords } = await Geolocation.getCurrentPosition(POSITION_OPTIONS);
      return { lat: coords.latitude, lng: coords.longitude };
    } catch (error) {
      return nativeLocateFailure(error);
    }
  }

  private async phoneAllows(isAskedFor: boolean): Promise<boolean> {
    const { Geolocation } = await this.plugins.geolocation();
    const { coarseLocation } = await Geolocation.checkPermissions();
    if (coarseLocation === 'granted' || coarseLocation === 'denied') return coarseLocation === 'granted';
    if (!this.mayPrompt(isAskedFor)) return false;
    const answer = await Geolocation.requestPermissions({ permissions: ['coarseLocation'] });
    return answer.coarseLocation === 'granted';
  }

  private async webPosition(isAskedFor: boolean): Promise<GeoPoint | PositionFailure> {
    const { geolocation } = this;
    if (!geolocation) return 'unavailable';
    const state = await this.webPermissionState();
    if (state === 'denied' || (state !== 'granted' && !this.mayPrompt(isAskedFor))) return 'denied';
    return new Promise((resolve) => {
      const patience = setTimeout(() => resolve('unavailable'), WEB_POSITION_WATCHDOG_MS);
      const answer = (found: GeoPoint | PositionFailure) => {
        clearTimeout(patience);
        resolve(found);
      };
      geolocation.getCurrentPosition(
        ({ coords }) => answer({ lat: coords.latitude, lng: coords.longitude }),
        ({ code }) => answer(code === PERMISSION_DENIED ? 'denied' : 'unavailable'),
        POSITION_OPTIONS,
      );
    });
  }

  private async webPermissionState(): Promise<PermissionState> {
    try {
      return (await this.permissions?.query({ name: 'geolocation' }))?.state ?? 'prompt';
    } catch {
      return 'prompt';
    }
  }

  private mayPrompt(isAskedFor: boolean): boolean {
    if (!isAskedFor && this.storage.get(STORAGE_KEYS.originAsked)) return false;
    this.storage.set(STORAGE_KEYS.originAsked, '1');
    return true;
  }
}

function nativeLocateFailure(error: unknown): PositionFailure {
  const { code = '' } = (error ?? {}) as { code?: string };
  if (DENIED_CODES.includes(code)) return 'denied';
  return OFF_CODES.includes(code) ? 'off' : 'unavailable';
}
