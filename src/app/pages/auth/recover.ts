import { Component, DestroyRef, computed, inject, signal } from '@angular/core';
import { type Observable, catchError, of, throwError } from 'rxjs';
import { MAX_EMAIL_LENGTH } from '../../../../contract/limits.ts';
import { AuthApi } from '../../core/api/auth-api.ts';
import { BackNavigationService } from '../../core/navigation/back-navigation.ts';
import { HeaderTitleService } from '../../core/navigation/header-title.ts';
import { errorText, httpStatus } from '../../core/http/http.ts';
import { LocaleService } from '../../core/language/locale.ts';
import { PlatformService } from '../../core/device/platform.ts';
import { ScrollService } from '../../core/navigation/scroll.ts';
import { Mutation } from '../../core/server-state/mutation.ts';
import { SeoService } from '../../core/navigation/seo.ts';
import { StepHistory } from '../../core/navigation/step-history.ts';
import { GUEST_PROJECT_TEXT } from '../../domain/brief/guest-project.ts';
import { msg, translate } from '../../domain/translate.ts';
import { normalizeEmail } from '../../domain/contacts/typed-email.ts';
import { Button } from '../../ui/button.ts';
import { Field } from '../../ui/field.ts';
import { IconDisc } from '../../ui/icon-disc.ts';
import { Sentence } from '../../ui/sentence.ts';
import { Spinner } from '../../ui/spinner.ts';
import { Tr } from '../../ui/tr.ts';
import { EmailDraftService } from './email-draft.ts';
import { ProblemNote, fieldFocus } from './problem-note.ts';
import {
  RECOVER_MESSAGES,
  RESEND_DELAY_MS,
  type RecoverStep,
  type ResendState,
  recoverProblemForStatus,
  validateRecoverEmail,
} from './recovery-rules.ts';
import { AUTH_MESSAGES, type AuthProblem } from './sign-in-rules.ts';

/** Page for requesting a password reset link. It never reveals whether the email address has an account. */
@Component({
  selector: 'vl-page-recover',
  imports: [Button, Field, IconDisc, ProblemNote, Sentence, Spinner, Tr],
  templateUrl: './recover.html',
  styleUrl: './auth-page.css',
})
export class RecoverPage {
  private readonly api = inject(AuthApi);
  private readonly header = inject(HeaderTitleService);
  private readonly locale = inject(LocaleService).locale;
  private readonly scroll = inject(ScrollService);
  private readonly isBrowser = inject(PlatformService).isBrowser;
  private readonly destroyRef = inject(DestroyRef);
  private readonly focus = fieldFocus();

  protected readonly email = inject(EmailDraftService).value;
  protected readonly step = signal<RecoverStep>('form');
  protected readonly asking = new Mutation();
  protected readonly problem = signal<AuthProblem | null>(null);
  protected readonly sentTo = signal('');
  protected readonly again = new Mutation();
  private readonly offer = signal<Exclude<ResendState, 'sending'>>('waiting');
  protected readonly resend = computed<ResendState>(() => (this.again.busy() ? 'sending' : this.offer()));

  protected readonly isEmailWrong = computed(() => this.problem()?.field === 'email');
  protected readonly resentNote = RECOVER_MESSAGES.resent;
  protected readonly guestText = GUEST_PROJECT_TEXT;
  protected readonly maxEmail = MAX_EMAIL_LENGTH;

  private timer?: ReturnType<typeof setTimeout>;
  private readonly history = new StepHistory((step, { sentTo }) => {
    if (step === 'sent' && typeof sentTo === 'string') this.showSent(sentTo);
    else if (step === null && this.step() === 'sent') this.showForm();
  });

  constructor() {
    inject(SeoService).apply({
      title: `${translate('Recupera password')} — Vellora`,
      description: translate('Scrivi la tua email: ti mandiamo un link per impostare una password nuova.'),
      path: '/accedi/recupera',
      noIndex: true,
    });
    inject(BackNavigationService).useHandler(() => this.stepBack());
    this.destroyRef.onDestroy(() => this.stopResending());
    this.takeUpStep();
  }

  protected typed(address: string): void {
    this.email.set(address);
    this.problem.set(null);
  }

  protected submit(): void {
    if (this.asking.busy()) return;
    const address = this.email().trim();
    const problem = validateRecoverEmail(address);
    this.show(problem);
    if (problem) return;
    this.asking.send(this.request(address), {
      task: msg('mandare il link per la nuova password'),
      fallback: AUTH_MESSAGES.generic,
      done: () => {
        this.history.push('sent', { sentTo: address });
        this.showSent(address);
      },
      failed: (error) => this.show(recoverProblemForStatus(httpStatus(error), errorText(error, ''))),
    });
  }

  protected resendLink(): void {
    if (this.resend() !== 'ready') return;
    this.again.send(this.request(this.sentTo()), {
      task: msg('mandare il link per la nuova password'),
      fallback: AUTH_MESSAGES.generic,
      done: () => {
        this.offer.set('resent');
        this.startDelay();
      },
      failed: (error) => {
        const message = recoverProblemForStatus(httpStatus(error), errorText(error, ''))?.message;
        return message ? () => translate(message) : undefined;
      },
    });
  }

  /** Treats an error as success if it would reveal whether the email address has an account. */
  private request(address: string): Observable<unknown> {
    const body = { email: normalizeEmail(address), locale: this.locale() };
    return this.api
      .requestPasswordReset(body)
      .pipe(
        catchError((error) =>
          recoverProblemForStatus(httpStatus(error)) ? throwError(() => error) : of(null),
        ),
      );
  }

  private show(problem: AuthProblem | null): void {
    this.problem.set(problem);
    if (problem) this.focus(problem.field);
  }

  /** Restores the "sent" step after a reload, from the browser's history state. */
  private takeUpStep(): void {
    const sentTo = this.history.initial()?.data['sentTo'];
    if (typeof sentTo !== 'string') return;
    if (!this.email()) this.email.set(sentTo);
    this.showSent(sentTo);
  }

  private showSent(address: string): void {
    this.stopResending();
    this.sentTo.set(address);
    this.step.set('sent');
    this.header.setTitle(translate('Controlla la posta'));
    this.header.setHeadingLevel('div');
    this.scroll.resetScroll();
    this.startDelay();
  }

  private showForm(): void {
    this.stopResending();
    this.step.set('form');
    this.header.setTitle(null);
    this.header.setHeadingLevel(null);
    this.scroll.resetScroll();
  }

  private stepBack(): boolean {
    if (this.step() !== 'sent') return false;
    if (!this.history.pop()) this.showForm();
    return true;
  }

  /** Offers to resend the link once the email has had time to arrive. */
  private startDelay(): void {
    clearTimeout(this.timer);
    if (this.isBrowser) this.timer = setTimeout(() => this.offer.set('ready'), RESEND_DELAY_MS);
  }

  private stopResending(): void {
    clearTimeout(this.timer);
    this.offer.set('waiting');
    this.again.reset();
  }
}
