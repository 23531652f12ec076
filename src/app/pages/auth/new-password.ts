import {
  Component,
  type EffectCleanupRegisterFn,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  signal,
} from '@angular/core';
import { RouterLink } from '@angular/router';
import { firstValueFrom } from 'rxjs';
import { AuthApi } from '../../core/api/auth-api.ts';
import { BackNavigationService } from '../../core/back-navigation.ts';
import { HeaderTitleService } from '../../core/header-title.ts';
import { errorCode, httpStatus } from '../../core/http.ts';
import { PlatformService } from '../../core/platform.ts';
import { SeoService } from '../../core/seo.ts';
import { AuthService } from '../../core/session/auth.ts';
import { translate } from '../../domain/translate.ts';
import { Button } from '../../ui/button.ts';
import { Field } from '../../ui/field.ts';
import { IconDisc } from '../../ui/icon-disc.ts';
import { PasswordField } from '../../ui/password-field.ts';
import { Spinner } from '../../ui/spinner.ts';
import { Tr } from '../../ui/tr.ts';
import { ProblemNote, fieldFocus } from './problem-note.ts';
import {
  type ResetLinkState,
  deadLinkScreen,
  newPasswordProblemForStatus,
  resetLinkState,
  resetLinkStateForCode,
} from './recovery-rules.ts';
import { type AuthField, type AuthProblem, validateNewPassword } from './sign-in-rules.ts';

/** Where the mailed link leads: a new password, which signs in at once, or why the link is no longer good. */
@Component({
  selector: 'vl-page-new-password',
  imports: [Button, Field, IconDisc, PasswordField, ProblemNote, RouterLink, Spinner, Tr],
  templateUrl: './new-password.html',
  styleUrl: './auth-page.css',
})
export class NewPasswordPage {
  readonly token = input<string>();

  private readonly api = inject(AuthApi);
  private readonly auth = inject(AuthService);
  private readonly back = inject(BackNavigationService);
  private readonly header = inject(HeaderTitleService);
  private readonly platform = inject(PlatformService);
  private readonly focus = fieldFocus();

  private readonly key = computed(() => this.token()?.trim() ?? '');
  protected readonly link = linkedSignal<ResetLinkState>(() => resetLinkState(this.key()));
  protected readonly dead = computed(() => {
    const link = this.link();
    return link === 'checking' || link === 'valid' ? null : deadLinkScreen(link);
  });
  protected readonly ways = { login: '/accedi', recover: '/accedi/recupera' };

  protected readonly password = signal('');
  protected readonly repeat = signal('');
  protected readonly visible = signal(false);
  protected readonly busy = signal(false);
  protected readonly problem = signal<AuthProblem | null>(null);

  constructor() {
    inject(SeoService).apply({
      title: `${translate('Nuova password')} — Vellora`,
      description: translate('Scegli la password nuova del tuo account Vellora.'),
      path: '/accedi/nuova-password',
      noIndex: true,
    });
    effect(() => this.header.setHeadingLevel(this.dead() ? 'div' : null));
    if (this.platform.isBrowser) effect((onCleanup) => this.checkLink(this.key(), onCleanup));
  }

  protected typedPassword(value: string): void {
    this.password.set(value);
    this.problem.set(null);
  }

  protected typedRepeat(value: string): void {
    this.repeat.set(value);
    this.problem.set(null);
  }

  protected at(field: AuthField): boolean {
    return this.problem()?.field === field;
  }

  protected async submit(): Promise<void> {
    if (this.busy()) return;
    if (!this.key()) {
      this.link.set('invalid');
      return;
    }
    const problem = validateNewPassword(this.password(), this.repeat());
    if (problem) {
      this.show(problem);
      return;
    }
    this.busy.set(true);
    this.problem.set(null);
    try {
      await this.save();
    } catch (error) {
      const dead = resetLinkStateForCode(errorCode(error));
      if (dead) this.link.set(dead);
      else this.show(newPasswordProblemForStatus(httpStatus(error)));
    } finally {
      this.busy.set(false);
    }
  }

  /** A check that failed decides nothing: the submit will. */
  private checkLink(key: string, onCleanup: EffectCleanupRegisterFn): void {
    if (!key) return;
    const check = this.api.resetLinkStatus(key).subscribe({
      next: ({ status }) => this.link.set(resetLinkState(key, status)),
      error: () => this.link.set('valid'),
    });
    onCleanup(() => check.unsubscribe());
  }

  private async save(): Promise<void> {
    const body = { token: this.key(), password: this.password(), native: this.platform.isNative() };
    await this.auth.adoptSession(await firstValueFrom(this.api.resetPassword(body)));
    await this.back.jump(await this.auth.landingUrl(), { replaceUrl: true });
  }

  private show(problem: AuthProblem): void {
    this.problem.set(problem);
    this.focus(problem.field);
  }
}
