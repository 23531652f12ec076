import { Component, computed, effect, inject, input, linkedSignal, signal } from '@angular/core';
import { RouterLink } from '@angular/router';
import { firstValueFrom } from 'rxjs';
import { AuthApi } from '../../core/api/auth-api.ts';
import { BackNavigationService } from '../../core/navigation/back-navigation.ts';
import { HeaderTitleService } from '../../core/navigation/header-title.ts';
import { errorCode, errorText, httpStatus } from '../../core/http/http.ts';
import { PlatformService } from '../../core/device/platform.ts';
import { ServerResource } from '../../core/server-state/server-resource.ts';
import { Mutation } from '../../core/server-state/mutation.ts';
import { SeoService } from '../../core/navigation/seo.ts';
import { AuthService } from '../../core/session/auth.ts';
import { msg, translate } from '../../domain/translate.ts';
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
import {
  AUTH_MESSAGES,
  type AuthField,
  type AuthProblem,
  problemAt,
  validateNewPassword,
} from './sign-in-rules.ts';

/**
 * Target of the password reset link. Sets a new password and signs the user in, or explains why the link is
 * no longer valid.
 */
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
  private readonly check = new ServerResource(() =>
    this.platform.isBrowser && this.key() ? this.api.resetLinkStatus(this.key()) : null,
  );
  /** If the check fails, the link counts as valid until the form is submitted. */
  protected readonly link = linkedSignal<ResetLinkState>(() =>
    this.check.error() === null ? resetLinkState(this.key(), this.check.value()?.status) : 'valid',
  );
  protected readonly dead = computed(() => {
    const link = this.link();
    return link === 'checking' || link === 'valid' ? null : deadLinkScreen(link);
  });
  protected readonly ways = { login: '/accedi', recover: '/accedi/recupera' };

  protected readonly password = signal('');
  protected readonly repeat = signal('');
  protected readonly visible = signal(false);
  protected readonly saving = new Mutation();
  protected readonly problem = signal<AuthProblem | null>(null);

  constructor() {
    inject(SeoService).apply({
      title: `${translate('Nuova password')} — Vellora`,
      description: translate('Scegli la password nuova del tuo account Vellora.'),
      path: '/accedi/nuova-password',
      noIndex: true,
    });
    effect(() => this.header.setHeadingLevel(this.dead() ? 'div' : null));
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

  protected submit(): void {
    if (this.saving.busy()) return;
    if (!this.key()) {
      this.link.set('invalid');
      return;
    }
    const problem = validateNewPassword(this.password(), this.repeat());
    if (problem) {
      this.show(problem);
      return;
    }
    this.problem.set(null);
    this.saving.send(this.save(), {
      task: msg('salvare la nuova password'),
      fallback: AUTH_MESSAGES.generic,
      failed: (error) => {
        const dead = resetLinkStateForCode(errorCode(error));
        if (dead) this.link.set(dead);
        else this.show(newPasswordProblemForStatus(httpStatus(error), errorText(error, '')));
      },
    });
  }

  private async save(): Promise<void> {
    const body = { token: this.key(), password: this.password(), native: this.platform.isNative() };
    await this.auth.adoptSession(await firstValueFrom(this.api.resetPassword(body)));
    if (!(await this.auth.isKept())) {
      this.show(problemAt(null, 'cookies'));
      return;
    }
    await this.back.jump(await this.auth.landingUrl(), { replaceUrl: true });
  }

  private show(problem: AuthProblem): void {
    this.problem.set(problem);
    this.focus(problem.field);
  }
}
