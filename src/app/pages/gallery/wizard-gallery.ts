import { Component, computed, signal, type WritableSignal } from '@angular/core';
import { ChoiceCard } from '../../ui/choice-card.ts';
import { TextInput } from '../../ui/text-input.ts';
import { WizardFrame } from '../../ui/wizard-frame.ts';
import {
  ARTIST_ONBOARDING_STEPS,
  nextWizardStep,
  STUDIO_CREATION_STEPS,
  wizardStepAt,
  type WizardStepView,
} from '../../ui/wizard-steps.ts';

@Component({
  selector: 'vl-wizard-gallery',
  imports: [ChoiceCard, TextInput, WizardFrame],
  template: `
    <h2>vl-wizard-frame · artist (a-benvenuto)</h2>
    <vl-wizard-frame
      [count]="art().count"
      [step]="artStep()"
      [title]="art().title"
      [sub]="art().sub"
      [ctaLabel]="art().cta"
      [skippable]="art().skippable"
      (next)="next(artStep, art())"
      (skip)="skip(artStep, art())"
    >
      @if (artStep() === 0) {
        <div class="column">
          <button
            type="button"
            vl-choice-card
            heading="Lavoro da solo"
            desc="Studio privato o a domicilio."
            (click)="artStep.set(1)"
          ></button>
          <button
            type="button"
            vl-choice-card
            heading="Lavoro in uno studio"
            desc="Anche come guest o in affitto poltrona."
            (click)="artStep.set(1)"
          ></button>
        </div>
      } @else {
        <input vl-input placeholder="Instagram" aria-label="Instagram" />
      }
    </vl-wizard-frame>

    <h2 class="second">vl-wizard-frame · studio (s-nuovo)</h2>
    <vl-wizard-frame
      variant="studio"
      [count]="std().count"
      [step]="stdStep()"
      [title]="std().title"
      [ctaLabel]="std().cta"
      [skippable]="std().skippable"
      [error]="stdStep() === 0 ? 'Serve anche la città: scrivila nell’indirizzo e riprova.' : null"
      (next)="next(stdStep, std())"
      (skip)="skip(stdStep, std())"
    >
      <div class="column">
        <input vl-input placeholder="Nome dello studio" aria-label="Nome dello studio" />
        <input vl-input placeholder="Indirizzo" aria-label="Indirizzo" />
      </div>
    </vl-wizard-frame>
  `,
  styleUrl: './widget-gallery.css',
})
export class WizardGallery {
  protected readonly artStep = signal(0);
  protected readonly stdStep = signal(0);
  protected readonly art = computed(() => wizardStepAt(ARTIST_ONBOARDING_STEPS, this.artStep()));
  protected readonly std = computed(() => wizardStepAt(STUDIO_CREATION_STEPS, this.stdStep()));

  protected next(step: WritableSignal<number>, { isLast, count, index }: WizardStepView): void {
    step.set(isLast ? 0 : nextWizardStep(count, index));
  }

  protected skip(step: WritableSignal<number>, { count, index }: WizardStepView): void {
    step.set(nextWizardStep(count, index));
  }
}
