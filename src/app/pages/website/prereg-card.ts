import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  input,
  signal,
} from '@angular/core';
import { RouterLink } from '@angular/router';
import { MAX_EMAIL_LENGTH, MAX_NAME_LENGTH } from '../../../../contract/limits.ts';
import type { PreRegAnswers } from '../../../../contract/preregistrations.ts';
import { PublicApi } from '../../core/api/public-api.ts';
import { STORAGE_KEYS, StorageService } from '../../core/device/storage.ts';
import { errorText, httpStatus } from '../../core/http/http.ts';
import { scrollBehavior } from '../../core/navigation/scroll.ts';
import { Mutation } from '../../core/server-state/mutation.ts';
import { PREREG_STEPS, type PreRegQuestionView, preRegQuestion } from '../../domain/prereg-questions.ts';
import { firstWord } from '../../domain/short-texts.ts';
import { msg, translate } from '../../domain/translate.ts';
import { Button } from '../../ui/button.ts';
import { Checkbox } from '../../ui/checkbox.ts';
import { Chip } from '../../ui/chip.ts';
import { FieldLabel } from '../../ui/field-label.ts';
import { TextArea, TextInput } from '../../ui/text-input.ts';
import { Tr } from '../../ui/tr.ts';
import { isAnswerOn, stepAnswers, toggleAnswer } from './prereg-answers.ts';
import {
  type ContactField,
  NO_CONTACTS,
  type PreRegContacts,
  contactErrors,
  preRegBody,
} from './prereg-contacts.ts';

const STORAGE_KEY = STORAGE_KEYS.preregistration;
const LAST_STEP = PREREG_STEPS.length - 1;

/** Progress of the pre-registration, stored on the device. */
interface PreRegProgress {
  readonly id: string;
  /** Token for changing the answers. The server only has its hash, so it can't be restored. */
  readonly token: string;
  readonly name: string;
  readonly email: string;
  readonly step: number | 'done';
  readonly answers: PreRegAnswers;
}

const CONTACT_FIELDS = [
  {
    field: 'name',
    label: msg('Nome o nome d’arte'),
    type: 'text',
    autocomplete: 'name',
    max: MAX_NAME_LENGTH,
  },
  { field: 'email', label: msg('Email'), type: 'email', autocomplete: 'email', max: MAX_EMAIL_LENGTH },
  { field: 'phone', label: msg('Telefono'), type: 'tel', autocomplete: 'tel', max: 30 },
  // One character more than an Instagram name can have, because many people type the @ too.
  { field: 'instagram', label: 'Instagram', type: 'text', autocomplete: 'off', max: 31 },
  { field: 'city', label: msg('Città in cui lavori'), type: 'text', autocomplete: 'address-level2', max: 80 },
] as const;

/**
 * Pre-registration for artists: contact details first, then a questionnaire in steps, then a thank-you note.
 */
@Component({
  selector: 'vl-prereg-card',
  imports: [Button, Checkbox, Chip, FieldLabel, RouterLink, TextArea, TextInput, Tr],
  templateUrl: './prereg-card.html',
  styleUrl: './prereg-card.css',
  host: { id: 'pre-registrazione', 'aria-live': 'polite' },
})
export class PreRegCard {
  /** Campaign code in the link that brought the artist here. */
  readonly src = input<string>();

  private readonly api = inject(PublicApi);
  private readonly storage = inject(StorageService);
  private readonly injector = inject(Injector);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  protected readonly fields = CONTACT_FIELDS;
  protected readonly steps = PREREG_STEPS.length;
  protected readonly contacts = signal(NO_CONTACTS);
  /** Errors are shown only after the first attempt to register. */
  private readonly tried = signal(false);
  private readonly errors = computed(() => contactErrors(this.contacts()));
  protected readonly shownErrors = computed(() => (this.tried() ? this.errors() : {}));

  protected readonly saved = signal<PreRegProgress | null>(null);
  protected readonly stepIndex = computed(() => {
    const step = this.saved()?.step;
    return typeof step === 'number' ? step : -1;
  });
  protected readonly step = computed(() => PREREG_STEPS.at(Math.max(0, this.stepIndex())));
  protected readonly questions = computed(() => this.step()?.questions.map(preRegQuestion) ?? []);
  protected readonly isLast = computed(() => this.stepIndex() === LAST_STEP);
  protected readonly block = computed(() => {
    if (this.saved()?.step === 'done') return 'thanks';
    return this.stepIndex() in PREREG_STEPS ? 'step' : 'contacts';
  });
  protected readonly firstName = computed(() => firstWord(this.saved()?.name));
  protected readonly sending = new Mutation();

  constructor() {
    afterNextRender(() => {
      const progress = this.storage.getJson<Partial<PreRegProgress>>(STORAGE_KEY);
      if (typeof progress?.id !== 'string' || typeof progress.token !== 'string') return;
      this.saved.set({ name: '', email: '', step: -1, answers: {}, ...progress } as PreRegProgress);
    });
  }

  protected set<Field extends keyof PreRegContacts>(field: Field, value: PreRegContacts[Field]): void {
    this.contacts.update((contacts) => ({ ...contacts, [field]: value }));
  }

  protected register(): void {
    if (this.sending.busy()) return;
    this.tried.set(true);
    this.sending.clearError();
    const [wrong] = Object.keys(this.errors()) as ContactField[];
    if (wrong) {
      this.focus(`#pr-${wrong}`, 'center');
      return;
    }
    const body = preRegBody(this.contacts(), this.src());
    this.sending.send(this.api.preRegister(body), {
      task: msg('registrarti'),
      fallback: FAILED,
      stored: (ticket) => this.store({ ...ticket, name: body.name, email: body.email, step: 0, answers: {} }),
      done: () => {
        this.tried.set(false);
        this.toCard();
      },
      failed: (error) => () => problem(error),
    });
  }

  protected isOn({ id }: PreRegQuestionView, option: string): boolean {
    return isAnswerOn(this.answers(), id, option);
  }

  protected isFull({ id, max }: PreRegQuestionView): boolean {
    return max !== null && (this.answers()[id]?.length ?? 0) >= max;
  }

  protected textOf({ id }: PreRegQuestionView): string {
    const answer = this.answers()[id];
    return typeof answer === 'string' ? answer : '';
  }

  protected tap(question: PreRegQuestionView, option: string): void {
    this.change({ answers: toggleAnswer(this.answers(), question, option) });
  }

  protected write({ id }: PreRegQuestionView, text: string): void {
    this.change({ answers: { ...this.answers(), [id]: text } });
  }

  /**
   * Saves the step and goes to the next one, even if saving fails: the next step sends all answers again.
   * Only the last step has to be saved.
   */
  protected next(): void {
    const isLast = this.isLast();
    const goOn = () => this.goTo(isLast ? 'done' : this.stepIndex() + 1);
    this.save(isLast, goOn, (error) => {
      if (isLast) return () => problem(error);
      goOn();
      return () =>
        translate(
          'Le risposte di questo passo non si sono salvate: riproviamo al prossimo. Puoi andare avanti.',
        );
    });
  }

  protected back(): void {
    this.sending.clearError();
    this.goTo(this.stepIndex() - 1);
  }

  protected skip(): void {
    const leave = () => this.goTo('done');
    const hasSaidNothing = this.stepIndex() === 0 && Object.keys(this.answers()).length === 0;
    if (hasSaidNothing) leave();
    else this.save(false, leave, leave);
  }

  protected again(): void {
    this.storage.remove(STORAGE_KEY);
    this.saved.set(null);
    this.contacts.set(NO_CONTACTS);
    this.tried.set(false);
    this.sending.clearError();
    this.toCard();
  }

  /** Sends the answers of all steps so far. `failed` may return an error message. */
  private save(complete: boolean, done: () => void, failed: (error: unknown) => (() => string) | void): void {
    const progress = this.saved();
    if (!progress) return;
    const answers = PREREG_STEPS.slice(0, this.stepIndex() + 1).map((step) =>
      stepAnswers(progress.answers, step),
    );
    const body = {
      token: progress.token,
      answers: Object.assign({}, ...answers) as PreRegAnswers,
      ...(complete && { complete: true as const }),
    };
    this.sending.send(this.api.preRegUpdate(progress.id, body), {
      task: msg('salvare le tue risposte'),
      fallback: FAILED,
      done,
      failed: (error) => {
        if (httpStatus(error) !== 404) return failed(error);
        this.again();
        return () =>
          translate('Non troviamo più la tua pre-registrazione. Rifalla da qui, ci vogliono 30 secondi.');
      },
    });
  }

  private answers(): PreRegAnswers {
    return this.saved()?.answers ?? {};
  }

  private goTo(step: PreRegProgress['step']): void {
    this.change({ step });
    this.toCard();
  }

  private change(change: Partial<PreRegProgress>): void {
    const progress = this.saved();
    if (progress) this.store({ ...progress, ...change });
  }

  private store(progress: PreRegProgress): void {
    this.saved.set(progress);
    this.storage.setJson(STORAGE_KEY, progress);
  }

  private toCard(): void {
    const isAbove = this.host.getBoundingClientRect().top < 0;
    this.focus('h2', isAbove ? 'start' : 'nearest');
  }

  private focus(selector: string, block: ScrollLogicalPosition): void {
    const focus = () => {
      const target = this.host.querySelector<HTMLElement>(selector);
      const seen = block === 'start' ? this.host : target;
      if (block !== 'nearest') seen?.scrollIntoView({ block, behavior: scrollBehavior() });
      target?.focus({ preventScroll: true });
    };
    afterNextRender(focus, { injector: this.injector });
  }
}

const FAILED = msg('Qualcosa non ha funzionato. Riprova.');

function problem(error: unknown): string {
  return httpStatus(error)
    ? errorText(error, translate(FAILED))
    : translate('Sembra che manchi la connessione. Riprova tra un attimo.');
}
