import { Component, computed, inject, input } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { defer, firstValueFrom } from 'rxjs';
import { AccountApi } from '../../core/api/account-api.ts';
import { AuthApi } from '../../core/api/auth-api.ts';
import { errorCode, errorText, httpStatus } from '../../core/http/http.ts';
import { PlatformService } from '../../core/device/platform.ts';
import { ServerResource } from '../../core/server-state/server-resource.ts';
import { RETURN_PARAM } from '../../core/session/return-paths.ts';
import { SeoService } from '../../core/navigation/seo.ts';
import { AuthService } from '../../core/session/auth.ts';
import { translate } from '../../domain/translate.ts';
import { Button } from '../../ui/button.ts';
import { IconDisc } from '../../ui/icon-disc.ts';
import { LoadingRow } from '../../ui/loading-row.ts';
import { Sentence } from '../../ui/sentence.ts';
import { Tr } from '../../ui/tr.ts';
import {
  type Confirmed,
  confirmOnce,
  forgetOutcome,
  isRetryableConfirmFailure,
  mayStillConfirm,
} from './confirm-once.ts';

/** `body` is a function, because the app may still switch to the account's language after the response. */
type ConfirmState =
  | ({ readonly kind: 'done' } & Confirmed)
  | { readonly kind: 'other' | 'another'; readonly email: string }
  | { readonly kind: 'retry' | 'dead'; readonly body: () => string };

/**
 * Target of the link in confirmation emails. Opening it verifies the email address of the signed-in account,
 * or replaces it with the new one.
 */
@Component({
  selector: 'vl-page-confirm-email',
  imports: [Button, IconDisc, LoadingRow, RouterLink, Sentence, Tr],
  templateUrl: './confirm-email.html',
  styleUrl: './auth-page.css',
})
export class ConfirmEmailPage {
  readonly token = input<string>();

  private readonly account = inject(AccountApi);
  private readonly api = inject(AuthApi);
  private readonly auth = inject(AuthService);
  private readonly router = inject(Router);
  private readonly isBrowser = inject(PlatformService).isBrowser;

  private readonly key = computed(() => this.token()?.trim() ?? '');
  protected readonly outcome = new ServerResource(() => {
    const key = this.key();
    return this.isBrowser ? defer(() => this.confirm(key)) : null;
  });

  protected readonly next = computed(() => {
    const user = this.auth.user();
    if (!user) return { link: '/accedi', label: translate('Accedi') };
    return user.role === 'ARTIST'
      ? { link: '/artista/impostazioni', label: translate('Torna alle impostazioni') }
      : { link: '/app/account', label: translate('Torna al tuo account') };
  });

  constructor() {
    inject(SeoService).apply({
      title: `${translate('Conferma email')} — Vellora`,
      description: translate('Confermiamo il nuovo indirizzo del tuo account Vellora.'),
      path: '/accedi/conferma-email',
      noIndex: true,
    });
  }

  protected async changeAccount(): Promise<void> {
    const { url } = this.router;
    await this.auth.logout();
    await this.router.navigate(['/accedi'], { queryParams: { [RETURN_PARAM]: url }, replaceUrl: true });
  }

  private async confirm(token: string): Promise<ConfirmState> {
    if (!token) {
      const body = () => translate('Link non valido. Chiedi di nuovo il cambio email dal tuo account.');
      return { kind: 'dead', body };
    }
    const before = (await this.auth.restore())?.email ?? '';
    try {
      const confirmed = await confirmOnce(token, async () => {
        const { email } = await firstValueFrom(this.api.confirmEmailChange({ token }));
        return { email, isNew: email !== before };
      });
      void this.auth.refreshSession();
      return { kind: 'done', ...confirmed };
    } catch (error) {
      if (mayStillConfirm(error)) forgetOutcome(token);
      const code = errorCode(error);
      if (code === 'LINK_OTHER') return { kind: 'other', email: before };
      if (code === 'LINK_INVALID' && (await this.getsAnother())) return { kind: 'another', email: before };
      return failureOf(error);
    }
  }

  /**
   * Requests a new link, because many users open the first one after it has expired. Resolves to false if the
   * email address doesn't need to be verified any more.
   */
  private async getsAnother(): Promise<boolean> {
    const proof = await firstValueFrom(this.account.proveAddress()).catch(() => null);
    return proof?.waits ?? false;
  }
}

function failureOf(error: unknown): ConfirmState {
  if (!isRetryableConfirmFailure(error)) {
    return { kind: 'dead', body: () => errorText(error, translate('Link non valido.')) };
  }
  const body = () =>
    httpStatus(error) === 0
      ? translate(
          'Non riesco a raggiungere Vellora. Controlla la connessione e riprova: il link vale ancora.',
        )
      : translate('Vellora non risponde, per un momento. Riprova tra poco: il link vale ancora.');
  return { kind: 'retry', body };
}
