import { Component, computed, input, output } from '@angular/core';
import { translate } from '../domain/translate.ts';
import { OptionButton } from './option-buttons.ts';
import { indexesOf } from './indexes.ts';

/** The numbered steps of a form. Pressing a number goes to its step. */
@Component({
  selector: 'vl-step-strip',
  imports: [OptionButton],
  template: `
    @for (index of steps(); track index) {
      <button
        vl-option="strip"
        [state]="index === current() ? 'current' : index < current() ? 'done' : 'todo'"
        [attr.aria-label]="stepLabel()(index + 1, count())"
        (click)="go.emit(index)"
      >
        {{ index + 1 }}
      </button>
    }
  `,
  styles: `
    @layer vl-ui {
      :host {
        display: flex;
        gap: 4px;
      }
    }
  `,
  host: { role: 'navigation', '[attr.aria-label]': 'navLabel()' },
})
export class StepStrip {
  readonly count = input.required<number>();
  readonly current = input(0);
  readonly label = input<string>();
  readonly stepLabel = input((n: number, of: number): string => translate('Passo {n} di {of}', { n, of }));
  /** Emits the index of the pressed step. */
  readonly go = output<number>();

  protected readonly steps = computed(() => indexesOf(this.count()));
  protected readonly navLabel = computed(() => this.label() || translate('Passi del brief'));
}
