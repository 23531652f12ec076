import { Component, computed, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';
import { defer, firstValueFrom } from 'rxjs';
import { AuthApi } from '../../core/api/auth-api.ts';
import { errorText, httpStatus } from '../../core/http.ts';
import { PlatformService } from '../../core/platform.ts';
import { Reading } from '../../core/reading.ts';
import { SeoService } from '../../core/seo.ts';
import { AuthService } from '../../core/session/auth.ts';
import { msg, translate } from '../../domain/translate.ts';
import { Button } from '../../ui/button.ts';
import { IconDisc } from '../../ui/icon-disc.ts';
import { LoadingRow } from '../../ui/loading-row.ts';
import { Sentence } from '../../ui/sentence.ts';
import { Tr } from '../../ui/tr.ts';
import { confirmOnce, forgetOutcome, isRetryableConfirmFailure } from './confirm-once.ts';

/** A body is written where it is shown: the account's language may arrive after the answer. */
type ConfirmState =
  | { readonly kind: 'done'; readonly email: string }
  | { readonly kind: 'retry' | 'dead'; readonly body: () => string };

/** Where the link leads that was mailed to a new address: opening it moves the account there. */
@Component({
  selector: 'vl-page-confirm-email',
  imports: [Button, IconDisc, LoadingRow, RouterLink, Sentence, Tr],
  templateUrl: './confirm-email.html',
  styleUrl: './auth-page.css',
})
export class ConfirmEmailPage {
  readonly token = input<string>();

  private readonly api = inject(AuthApi);
  private readonly auth = inject(AuthService);
  private readonly isBrowser = inject(PlatformService).isBrowser;

  private readonly key = computed(() => this.token()?.trim() ?? '');
  protected readonly outcome = new Reading(() => {
    const key = this.key();
    return this.isBrowser ? defer(() => this.confirm(key)) : null;
  }, msg('Link non valido.'));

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

  private async confirm(token: string): Promise<ConfirmState> {
    if (!token) {
      const body = () => translate('Link non valido. Chiedi di nuovo il cambio email dal tuo account.');
      return { kind: 'dead', body };
    }
    const before = await this.auth.restore();
    try {
      const user = await confirmOnce(token, () => firstValueFrom(this.api.confirmEmailChange({ token })));
      if (user.id === before?.id) void this.auth.refreshSession();
      return { kind: 'done', email: user.email };
    } catch (error) {
      if (isRetryableConfirmFailure(error)) forgetOutcome(token);
      return failureOf(error);
    }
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
