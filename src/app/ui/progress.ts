import { Component, booleanAttribute, computed, input, output } from '@angular/core';
import { translate } from '../domain/translate.ts';
import { indexesOf } from './indexes.ts';

/** Progress of a wizard. With `navigable`, the bars of earlier steps lead back to them. */
@Component({
  selector: 'vl-progress',
  template: `
    @for (index of bars(); track index) {
      @if (navigable() && index < current()) {
        <button
          type="button"
          class="bar is-lit"
          [disabled]="disabled()"
          [attr.aria-label]="backLabel()(index + 1)"
          (click)="go.emit(index)"
        ></button>
      } @else {
        <span class="bar" [class.is-lit]="index <= current()" [attr.aria-hidden]="navigable() || null"></span>
      }
    }
  `,
  styles: `
    @layer vl-ui {
      :host {
        display: flex;
        gap: 5px;
      }
      .bar {
        position: relative;
        flex: 1;
        height: 3px;
        border-radius: 2px;
        background: var(--vl-line-faint);
        transition: background-color var(--vl-quick);
      }
      .is-lit {
        background: var(--vl-lime);
      }
      button::after {
        position: absolute;
        inset: -20px -3px -21px -2px;
        content: '';
      }
      button:disabled {
        cursor: default;
      }
    }
  `,
  host: {
    '[attr.role]': "navigable() ? 'group' : 'progressbar'",
    '[attr.aria-label]': 'label() || defaultLabel()',
    '[attr.aria-valuemin]': 'navigable() ? null : 1',
    '[attr.aria-valuemax]': 'navigable() ? null : count()',
    '[attr.aria-valuenow]': 'navigable() ? null : current() + 1',
  },
})
export class Progress {
  readonly count = input.required<number>();
  readonly current = input(0);
  readonly label = input<string>();
  readonly navigable = input(false, { transform: booleanAttribute });
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly backLabel = input((n: number): string => translate('Torna al passo {n}', { n }));
  /** Emits the index of the step to go back to. */
  readonly go = output<number>();

  protected readonly bars = computed(() => indexesOf(this.count()));
  protected readonly defaultLabel = computed(() => translate('Avanzamento'));
}
