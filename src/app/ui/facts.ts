import { Component, computed, input } from '@angular/core';
import { DOT_SEPARATOR } from '../domain/short-texts.ts';

/** "Polso · 8 cm · entro 3 mesi". Lines only break between two facts. */
@Component({
  selector: 'vl-facts',
  template: `
    @for (fact of facts(); track $index; let last = $last) {
      <span>{{ last ? fact : fact + ' ·' }}</span>&ngsp;
    }
  `,
  styles: `
    @layer vl-ui {
      span {
        display: inline-block;
        max-width: 100%;
      }
    }
  `,
})
export class Facts {
  readonly line = input.required<string>();

  protected readonly facts = computed(() => this.line().split(DOT_SEPARATOR));
}
