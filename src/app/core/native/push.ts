import { HttpClient } from '@angular/common/http';
import { inject, Injectable, InjectionToken } from '@angular/core';
import { Router } from '@angular/router';
import { firstValueFrom } from 'rxjs';
import type { DeviceRegistration } from '../../../../contract/auth.ts';
import { API_BASE, Environment, PlatformService, WEB_ORIGIN } from '../device/platform.ts';
import { encodeSegment } from '../http/http.ts';
import { RefetchTrigger } from '../server-state/refetch-trigger.ts';
import { AuthService } from '../session/auth.ts';
import { attempt, NATIVE_PLUGINS } from './plugins.ts';
import { pushTarget } from './push-target.ts';

/** Whether push notifications are set up for this build. Without that, registering for them crashes the app. */
export const NATIVE_PUSH = new InjectionToken<boolean>('NATIVE_PUSH', {
  factory: () => Environment.push,
});

export type PushPermission = 'unsupported' | 'denied' | 'granted';

/**
 * Registers the phone for push notifications to the signed-in user, and opens the page of a tapped
 * notification.
 */
@Injectable({ providedIn: 'root' })
export class PushService {
  private readonly http = inject(HttpClient);
  private readonly devicesUrl = `${inject(API_BASE)}/auth/devices`;
  private readonly platform = inject(PlatformService);
  private readonly auth = inject(AuthService);
  private readonly router = inject(Router);
  private readonly refetch = inject(RefetchTrigger);
  private readonly plugins = inject(NATIVE_PLUGINS);
  private readonly isOffered = inject(NATIVE_PUSH) && this.platform.isNative();

  private started = false;
  private registering = false;
  private token?: string;
  /** User and token of the last successful upload, and of the one in progress. */
  private sentKey?: string;
  private sendingKey?: string;
  private removal?: Promise<void>;

  constructor() {
    this.auth.events.subscribe((event) => {
      if (event === 'signed-out') {
        this.withdrawToken();
        void attempt(() => this.clearNotifications());
      } else if (this.started) void this.announceDevice();
    });
  }

  start(): void {
    if (this.started || !this.isOffered) return;
    this.started = true;
    void attempt(async () => {
      await this.listen();
      if (this.auth.user()) await this.registerIfGranted();
    });
  }

  /**
   * Turns on push notifications, and asks for permission if necessary. Call it after the user has subscribed
   * to something.
   */
  async enable(): Promise<PushPermission> {
    if (!this.isOffered) return 'unsupported';
    try {
      const { PushNotifications } = await this.plugins.push();
      let { receive } = await PushNotifications.checkPermissions();
      if (receive.startsWith('prompt')) ({ receive } = await PushNotifications.requestPermissions());
      if (receive !== 'granted') return 'denied';
      await this.register();
      return 'granted';
    } catch {
      return 'denied';
    }
  }

  private async listen(): Promise<void> {
    const { PushNotifications } = await this.plugins.push();
    await PushNotifications.addListener('registration', ({ value }) => {
      this.token = value;
      void this.uploadToken();
    });
    await PushNotifications.addListener('registrationError', () => (this.registering = false));
    await PushNotifications.addListener('pushNotificationActionPerformed', ({ notification }) => {
      // The page may already be open with the old data.
      this.refetch.next();
      void this.router.navigateByUrl(pushTarget(notification.data, WEB_ORIGIN));
    });
  }

  private announceDevice(): Promise<void> {
    return this.token ? this.uploadToken() : attempt(() => this.registerIfGranted());
  }

  /**
   * Removes delivered notifications on sign-out. Those of a client contain a link that opens the project for
   * anyone who taps it.
   */
  private async clearNotifications(): Promise<void> {
    if (!this.started) return;
    const { PushNotifications } = await this.plugins.push();
    await PushNotifications.removeAllDeliveredNotifications();
  }

  private async registerIfGranted(): Promise<void> {
    const { PushNotifications } = await this.plugins.push();
    const { receive } = await PushNotifications.checkPermissions();
    if (receive === 'granted') await this.register();
  }

  /** The token arrives later, through the `registration` listener. */
  private async register(): Promise<void> {
    if (this.token) return this.uploadToken();
    if (this.registering) return;
    this.registering = true;
    try {
      const { PushNotifications } = await this.plugins.push();
      await PushNotifications.register();
    } finally {
      this.registering = false;
    }
  }

  private async uploadToken(): Promise<void> {
    const user = this.auth.user();
    if (!this.token || !user) return;
    const key = `${user.id} ${this.token}`;
    if (key === this.sentKey || key === this.sendingKey) return;

    this.sendingKey = key;
    const device: DeviceRegistration = {
      platform: this.platform.isIOS() ? 'IOS' : 'ANDROID',
      token: this.token,
    };
    try {
      await this.removal;
      await firstValueFrom(this.http.post(this.devicesUrl, device));
      if (this.auth.user()?.id === user.id) this.sentKey = key;
    } catch {
      // Retried at the next sign-in, or when the phone gets a new token.
    } finally {
      if (this.sendingKey === key) this.sendingKey = undefined;
      // If the user signed out during the upload, the server may have stored the token after it was withdrawn,
      // so withdraw it again.
      if (!this.auth.user()) this.withdrawToken();
    }
  }

  private withdrawToken(): void {
    this.sentKey = undefined;
    // An upload in progress may reach the server before this withdrawal, so the next sign-in must upload the
    // token again.
    this.sendingKey = undefined;
    if (!this.started || !this.token) return;
    const removal = attempt(() =>
      firstValueFrom(this.http.delete(`${this.devicesUrl}/${encodeSegment(this.token ?? '')}`)),
    ).finally(() => {
      if (this.removal === removal) this.removal = undefined;
    });
    this.removal = removal;
  }
}
