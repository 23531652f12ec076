import { inject, Injectable, Injector } from '@angular/core';
import { Router } from '@angular/router';
import { firstValueFrom } from 'rxjs';
import type { GoogleSessionBody } from '../../../../contract/auth.ts';
import { ArtistApi } from '../api/artist-api.ts';
import { newSecret } from '../device/new-secret.ts';
import { RefetchTrigger } from '../server-state/refetch-trigger.ts';
import { API_BASE, PlatformService, WEB_ORIGIN } from '../device/platform.ts';
import { inAppPath, RETURN_PARAM } from '../session/return-paths.ts';
import { AuthService } from '../session/auth.ts';
import { type GoogleIntent, googleSignInUrl } from '../session/google-sign-in.ts';
import { PendingGoogleFlow } from './pending-google-flow.ts';
import { attempt, NATIVE_PLUGINS } from './plugins.ts';

/** Deep link to which the server redirects the phone's browser after Google. */
export const NATIVE_AUTH_CALLBACK = 'app.vellora://auth';

/** Handles links that open the native app, and the Google sign-in through the phone's browser. */
@Injectable({ providedIn: 'root' })
export class NativeAuth {
  private readonly platform = inject(PlatformService);
  private readonly plugins = inject(NATIVE_PLUGINS);
  private readonly apiBase = inject(API_BASE);
  private readonly router = inject(Router);
  private readonly injector = inject(Injector);
  private readonly google = inject(PendingGoogleFlow);
  private readonly refetch = inject(RefetchTrigger);
  private started = false;

  start(): void {
    if (this.started || !this.platform.isNative()) return;
    this.started = true;
    void attempt(async () => {
      const { App } = await this.plugins.app();
      await App.addListener('appUrlOpen', ({ url }) => void this.handleUrl(url));
    });
  }

  /** The return path must have been checked already. */
  async openGoogle({ ritorno, intent }: { ritorno?: string; intent?: GoogleIntent } = {}): Promise<void> {
    try {
      const { secret, hash } = await newSecret();
      this.google.expect({ ritorno, secret });
      const { Browser } = await this.plugins.browser();
      const url = `${googleSignInUrl(this.apiBase, NATIVE_AUTH_CALLBACK, intent)}&secretHash=${hash}`;
      await Browser.open({ url, presentationStyle: 'popover' });
    } catch {
      await this.goOn(false, ritorno);
    }
  }

  async handleUrl(url: string): Promise<void> {
    if (url.startsWith(NATIVE_AUTH_CALLBACK)) return this.handleCallback(url);
    const path = inAppPath(url, WEB_ORIGIN, { allowAuth: true });
    if (!path) return;
    // The link may come from an email about a change, and its page may already be open with the old data.
    this.refetch.next();
    await this.router.navigateByUrl(path);
  }

  async handleCallback(url: string): Promise<void> {
    const answer = url.slice(NATIVE_AUTH_CALLBACK.length).replace(/^[^?]*|#.*$/g, '');
    const query = new URLSearchParams(answer);
    await attempt(async () => {
      const { Browser } = await this.plugins.browser();
      await Browser.close();
    });
    // Ignore unexpected callbacks: any website can open this link, and would take users away from their page.
    const begun = this.google.expected();
    if (!begun) return;
    if (query.has('state')) return this.linkCalendar(answer);
    const { secret, ritorno } = begun;
    const code = query.get('code');
    if (!secret || (!code && !query.has('error'))) return;
    this.google.forget();
    const isSignedIn = code !== null && (await this.takeSession({ code, secret }));
    await this.goOn(isSignedIn, ritorno, query.get('error') ?? undefined);
  }

  /** Opens the user's start page or, if the sign-in has failed, the sign-in page with an error. */
  private async goOn(isSignedIn: boolean, ritorno?: string, errore = 'google'): Promise<void> {
    const queryParams = { ...(!isSignedIn && { errore }), [RETURN_PARAM]: ritorno };
    await this.router.navigate([isSignedIn ? '/accedi/smista' : '/accedi'], {
      queryParams,
      replaceUrl: true,
    });
  }

  private async takeSession(grant: GoogleSessionBody): Promise<boolean> {
    try {
      // Injected lazily, because `AuthService` itself loads this file.
      await this.injector.get(AuthService).takeSession(grant);
      return true;
    } catch {
      return false;
    }
  }

  /**
   * Completes the link to the artist's Google Calendar. The server only accepts the callback from the account
   * that started it.
   */
  private async linkCalendar(answer: string): Promise<void> {
    this.google.forget();
    await attempt(() => firstValueFrom(this.injector.get(ArtistApi).finishGoogleCalendar({ answer })));
    this.refetch.next();
    await this.router.navigateByUrl('/artista/impostazioni/disponibilita');
  }
}
