import { msg, translate } from '../domain/translate.ts';

/** A wizard step: its heading, the sentence below it and the label of its button. */
export interface WizardStep {
  readonly title: string;
  readonly sub: string | null;
  readonly cta: string;
  readonly skippable: boolean;
}

/** A translated step and its position in the wizard. */
export interface WizardStepView extends WizardStep {
  /** Zero-based. */
  readonly index: number;
  readonly count: number;
  readonly isLast: boolean;
}

export const ARTIST_ONBOARDING_STEPS: readonly WizardStep[] = [
  {
    title: msg('Come lavori?'),
    sub: msg('Primo, perché cambia ogni risposta dopo.'),
    cta: msg('Salva e continua'),
    skippable: false,
  },
  { title: msg('Chi sei'), sub: msg('Foto, nome, città.'), cta: msg('Salva e continua'), skippable: false },
  {
    title: msg('Cosa tatui'),
    sub: msg('Fino a tre stili principali. È il campo su cui gira tutto il matching.'),
    cta: msg('Salva e continua'),
    skippable: false,
  },
  {
    title: msg('Come ti trovano'),
    sub: msg('Entrambi facoltativi.'),
    cta: msg('Salva e continua'),
    skippable: true,
  },
  { title: msg('Profilo pronto'), sub: null, cta: msg('Pubblica il profilo'), skippable: false },
];

export const STUDIO_CREATION_STEPS: readonly WizardStep[] = [
  { title: msg('Il negozio'), sub: null, cta: msg('Continua'), skippable: false },
  { title: msg('Chi ci lavora'), sub: null, cta: msg('Continua'), skippable: true },
  { title: msg('Come funziona'), sub: null, cta: msg('Continua'), skippable: true },
  { title: msg('Tutto pronto'), sub: null, cta: msg('Entra nello studio'), skippable: false },
];

/** Returns the valid step index that is closest to `index`. */
export function clampStep(count: number, index: number): number {
  return Math.max(0, Math.min(Math.trunc(index), count - 1));
}

export function wizardStepAt(steps: readonly WizardStep[], index: number): WizardStepView {
  const at = clampStep(steps.length, index);
  const { title, sub, cta, skippable } = steps[at];
  return {
    title: translate(title),
    sub: sub && translate(sub),
    cta: translate(cta),
    skippable,
    index: at,
    count: steps.length,
    isLast: at === steps.length - 1,
  };
}

export function nextWizardStep(count: number, index: number): number {
  return clampStep(count, index + 1);
}
