import {
  Component,
  afterNextRender,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  signal,
} from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { MAX_EMAIL_LENGTH, MAX_NAME_LENGTH } from '../../../../contract/limits.ts';
import { BackNavigationService } from '../../core/navigation/back-navigation.ts';
import { errorCode, errorText, httpStatus } from '../../core/http/http.ts';
import { LocaleService } from '../../core/language/locale.ts';
import { Environment } from '../../core/device/platform.ts';
import { Mutation } from '../../core/server-state/mutation.ts';
import { SeoService } from '../../core/navigation/seo.ts';
import { AuthService } from '../../core/session/auth.ts';
import type { LocaleCode } from '../../domain/locales.ts';
import { GUEST_PROJECT_TEXT } from '../../domain/brief/guest-project.ts';
import { msg, translate } from '../../domain/translate.ts';
import { Button } from '../../ui/button.ts';
import { ChipStrip } from '../../ui/chip-strip.ts';
import { Chip } from '../../ui/chip.ts';
import { Field } from '../../ui/field.ts';
import { Logo } from '../../ui/logo.ts';
import { PasswordField } from '../../ui/password-field.ts';
import { Seg } from '../../ui/seg.ts';
import { Spinner } from '../../ui/spinner.ts';
import { Toggle, ToggleRow } from '../../ui/toggle.ts';
import { Tr } from '../../ui/tr.ts';
import { EmailDraftService } from './email-draft.ts';
import { ProblemNote, fieldFocus } from './problem-note.ts';
import {
  AUTH_MESSAGES,
  AUTH_MODES,
  type AuthDraft,
  type AuthField,
  type AuthMode,
  type AuthProblem,
  LANGUAGE_CHIPS,
  LEGAL_LINE,
  SESSION_ENDED_TEXT,
  TO_PROJECTS,
  authCtaLabel,
  authProblemForStatus,
  googleProblem,
  legalLineParts,
  problemAt,
  registerBody,
  signInEntry,
  signInReason,
  validateAuthForm,
} from './sign-in-rules.ts';

/** Sign-in and sign-up page, with a password or Google. */
@Component({
  selector: 'vl-page-login',
  imports: [
    Button,
    Chip,
    ChipStrip,
    Field,
    Logo,
    PasswordField,
    ProblemNote,
    RouterLink,
    Seg,
    Spinner,
    Toggle,
    ToggleRow,
    Tr,
  ],
  templateUrl: './login.html',
  styleUrl: './login.css',
})
export class LoginPage {
  readonly registrati = input<string>();
  readonly ritorno = input<string>();
  readonly errore = input<string>();

  private readonly auth = inject(AuthService);
  private readonly back = inject(BackNavigationService);
  private readonly router = inject(Router);
  private readonly seo = inject(SeoService);
  protected readonly language = inject(LocaleService);
  protected readonly focus = fieldFocus();

  protected readonly mode = linkedSignal(() => signInEntry(this.registrati()).mode);
  protected readonly isArtist = linkedSignal(
    () => signInEntry(this.registrati()).isArtist || this.isInvitedAsArtist(),
  );
  protected readonly name = signal('');
  protected readonly email = inject(EmailDraftService).value;
  protected readonly password = signal('');
  protected readonly repeat = signal('');
  protected readonly pwVisible = signal(false);
  protected readonly studioName = signal('');
  protected readonly city = signal('');
  protected readonly entering = new Mutation();
  private langPicked = false;

  /** Keeps the error of a failed Google sign-in after `errore` is removed from the URL. */
  protected readonly problem = linkedSignal<string | undefined, AuthProblem | null>({
    source: this.errore,
    computation: (errore, previous) =>
      googleProblem(errore) ?? (errore === undefined ? (previous?.value ?? null) : null),
  });

  protected readonly reason = computed(() =>
    this.auth.wasEnded() ? SESSION_ENDED_TEXT : signInReason(this.ritorno()),
  );
  protected readonly toProjects = TO_PROJECTS;
  protected readonly guestText = GUEST_PROJECT_TEXT;
  private readonly isInvitedAsArtist = computed(() =>
    /^\/studio\?invito=.*&ruolo=artista$/.test(this.ritorno() ?? ''),
  );
  protected readonly isNew = computed(() => this.mode() === 'signup');
  protected readonly modes = computed(() =>
    AUTH_MODES.map(({ value, label }) => ({ value, label: translate(label) })),
  );
  protected readonly ctaLabel = computed(() => authCtaLabel(this.mode()));
  protected readonly legalLine = computed(() => {
    const { sentence, terms, privacy } = LEGAL_LINE;
    return legalLineParts(translate(sentence), translate(terms), translate(privacy));
  });
  protected readonly languages = LANGUAGE_CHIPS;
  protected readonly offersGoogle = Environment.google;
  protected readonly maxEmail = MAX_EMAIL_LENGTH;
  protected readonly maxName = MAX_NAME_LENGTH;

  constructor() {
    effect(() =>
      this.seo.apply({
        title: `${translate('Accedi')} — Vellora`,
        description: translate(
          'Entra in Vellora o crea un account: ritrovi i tuoi progetti, le conversazioni e gli avvisi.',
        ),
        path: '/accedi',
        noIndex: true,
      }),
    );
    afterNextRender(() => {
      if (this.errore() !== undefined) this.forgetError();
    });
  }

  protected setMode(mode: AuthMode | null): void {
    if (!mode || mode === this.mode()) return;
    this.mode.set(mode);
    this.problem.set(null);
  }

  protected typed(field: 'name' | 'email' | 'repeat', text: string): void {
    this[field].set(text);
    this.clearProblemAt(field);
  }

  protected typedPassword(value: string): void {
    this.password.set(value);
    this.clearProblemAt('password', 'repeat');
  }

  protected pickLang(locale: LocaleCode): void {
    this.langPicked = true;
    this.language.setLocale(locale, { account: false });
  }

  protected google(): void {
    const intent = this.isNew() && this.isArtist() ? 'ARTIST' : undefined;
    void this.auth.loginWithGoogle({ ritorno: this.ritorno(), intent });
  }

  protected submit(): void {
    if (this.entering.busy()) return;
    const draft = this.draft();
    const problem = validateAuthForm(draft);
    if (problem) {
      this.show(problem);
      return;
    }
    this.problem.set(null);
    this.entering.send(this.enter(draft), {
      task: msg('farti entrare'),
      fallback: AUTH_MESSAGES.generic,
      failed: (error) =>
        this.show(
          authProblemForStatus(draft.mode, httpStatus(error), errorText(error, ''), errorCode(error)),
        ),
    });
  }

  /** Returns the problem if it belongs to this field. Pass null for a problem without a field. */
  protected at(field: AuthField | null): AuthProblem | null {
    const problem = this.problem();
    return problem?.field === field ? problem : null;
  }

  private async enter(draft: AuthDraft): Promise<void> {
    const isNew = draft.mode === 'signup';
    const body = registerBody(draft);
    await (isNew ? this.auth.register(body) : this.auth.login(body.email, body.password));
    if (!(await this.auth.isKept())) {
      this.show(problemAt(null, 'cookies'));
      return;
    }

    // If no language was chosen on this page, the root component applies the account's language.
    if (this.langPicked) this.language.setLocale(this.language.locale());
    this.email.set('');
    const newArtist = isNew && draft.isArtist;
    const landing = await this.auth.landingUrl({ ritorno: this.ritorno(), newArtist });
    await this.back.jump(landing, { replaceUrl: true });
  }

  private draft(): AuthDraft {
    return {
      mode: this.mode(),
      name: this.name(),
      email: this.email(),
      password: this.password(),
      repeat: this.repeat(),
      isArtist: this.isArtist(),
      studioName: this.studioName(),
      city: this.city(),
    };
  }

  private show(problem: AuthProblem): void {
    this.problem.set(problem);
    this.focus(problem.field);
  }

  private clearProblemAt(...fields: AuthField[]): void {
    const field = this.problem()?.field;
    if (field && fields.includes(field)) this.problem.set(null);
  }

  private forgetError(): void {
    const queryParams = { errore: null };
    void this.router.navigate([], { queryParams, queryParamsHandling: 'merge', replaceUrl: true });
  }
}
