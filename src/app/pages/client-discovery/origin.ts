import { HttpClient } from '@angular/common/http';
import { computed, inject, Injectable, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type { LocatedCity } from '../../../../contract/discovery.ts';
import { API_BASE, PlatformService } from '../../core/device/platform.ts';
import { STORAGE_KEYS, StorageService } from '../../core/device/storage.ts';
import { queryParams } from '../../core/http/http.ts';
import { CITIES } from '../../domain/catalog/cities.ts';
import { lazy } from '../../domain/lazy.ts';
import { DevicePosition, type GeoPoint, type PositionFailure } from './device-position.ts';

/** Whether the device located the city or the client picked it. */
export type OriginSource = 'device' | 'picked';

/** `far`: the device was located, but there is no known city nearby. */
export type LocateResult = 'found' | 'far' | PositionFailure;

interface Origin {
  readonly city: string;
  readonly source: OriginSource;
}

/** Used until the client's city is known. */
const ORIGIN_FALLBACK_CITY = 'Bologna';

/**
 * Computed on first use, because only the city list needs the names and sorting them is slow on some phones.
 */
const cityNames = lazy(() =>
  CITIES.map(({ name }) => name).sort((one, other) => one.localeCompare(other, 'it')),
);

/** The client's city, from which all distances are measured. It is stored on the device. */
@Injectable({ providedIn: 'root' })
export class OriginService {
  private readonly http = inject(HttpClient);
  private readonly locateUrl = `${inject(API_BASE)}/geo/locate`;
  private readonly storage = inject(StorageService);
  private readonly device = inject(DevicePosition);
  private readonly isBrowser = inject(PlatformService).isBrowser;

  private readonly origin = signal<Origin | null>(this.stored());
  private readonly asking = signal(0);
  /**
   * Incremented whenever the client picks a city or asks to be located, so that older responses are ignored.
   */
  private choice = 0;
  private silent: Promise<void> | null = null;

  readonly located = computed(() => this.origin()?.city ?? null);
  readonly source = computed(() => this.origin()?.source ?? null);
  readonly city = computed(() => this.located() ?? ORIGIN_FALLBACK_CITY);
  readonly locating = computed(() => this.asking() > 0);

  get cities(): readonly string[] {
    return cityNames();
  }

  setCity(name: string): void {
    const city = name.trim();
    if (!city) return;
    this.choice++;
    this.apply({ city, source: 'picked' });
  }

  /** Query parameter with the city from which the server measures distances. */
  query(): { from: string } {
    return { from: this.city() };
  }

  /**
   * Locates the device in the background, once per run, unless the client has picked a city. Asks for the
   * permission only once per device.
   */
  async locate(): Promise<string | null> {
    if (this.isBrowser && this.source() !== 'picked') {
      await (this.silent ??= this.locateQuietly().catch(() => undefined));
    }
    return this.located();
  }

  /** Locates the device because the client has asked for it. The result replaces a picked city. */
  async useDevice(): Promise<LocateResult> {
    if (!this.isBrowser) return 'unavailable';
    const choice = ++this.choice;
    return this.whileAsking(async () => {
      const position = await this.device.find({ isAskedFor: true });
      if (typeof position === 'string') return position;
      const city = await this.cityAt(position);
      if (!city) return 'far';
      if (choice === this.choice) this.apply({ city, source: 'device' });
      return 'found';
    }).catch(() => 'unavailable');
  }

  /**
   * Returns the known city at a position. The coordinates are rounded to about a kilometre, so that they
   * don't reveal where the client lives.
   */
  private async cityAt({ lat, lng }: GeoPoint): Promise<string | null> {
    const params = queryParams({ lat: lat.toFixed(2), lng: lng.toFixed(2) });
    const { city } = await firstValueFrom(this.http.get<LocatedCity>(this.locateUrl, { params }));
    return city || null;
  }

  private async locateQuietly(): Promise<void> {
    const { choice } = this;
    await this.whileAsking(async () => {
      const position = await this.device.find({ isAskedFor: false });
      const city = typeof position === 'string' ? null : await this.cityAt(position);
      if (city && choice === this.choice && this.source() !== 'picked')
        this.apply({ city, source: 'device' });
    });
  }

  private async whileAsking<T>(ask: () => Promise<T>): Promise<T> {
    this.asking.update((count) => count + 1);
    try {
      return await ask();
    } finally {
      this.asking.update((count) => count - 1);
    }
  }

  private apply(origin: Origin): void {
    this.origin.set(origin);
    this.storage.set(STORAGE_KEYS.originCity, origin.city);
    this.storage.set(STORAGE_KEYS.originSource, origin.source);
  }

  private stored(): Origin | null {
    const city = this.storage.get(STORAGE_KEYS.originCity);
    const source = this.storage.get(STORAGE_KEYS.originSource) === 'device' ? 'device' : 'picked';
    return city ? { city, source } : null;
  }
}
