import { Component, computed, input, model } from '@angular/core';
import { translate } from '../domain/translate.ts';
import { IconButton } from './icon-button.ts';
import { numberOr } from './input-values.ts';

/** Changes a number in fixed steps. The default texts are those for a deposit in whole euros. */
@Component({
  selector: 'vl-stepper',
  imports: [IconButton],
  template: `
    <div class="what">
      <ng-content />
      <div class="value" aria-live="polite">{{ text() }}</div>
    </div>
    <button
      type="button"
      vl-icon-button="stepper"
      glyph="−"
      [label]="decLabel()"
      (click)="press(-1)"
    ></button>
    <button type="button" vl-icon-button="stepper" [label]="incLabel()" (click)="press(1)"></button>
  `,
  styles: `
    @layer vl-ui {
      :host {
        display: flex;
        gap: 7px;
        align-items: center;
        color: var(--vl-cream);
        font-size: var(--vl-size-row);
      }
      .what {
        flex: 1;
        min-width: 0;
        margin-right: 5px;
      }
      .value {
        margin-top: 4px;
        color: var(--vl-lime);
        font-size: var(--vl-size-tag);
        font-variant-numeric: tabular-nums;
        font-weight: 600;
        letter-spacing: 0.04em;
      }
    }
  `,
})
export class Stepper {
  readonly value = model(0);
  readonly min = input(0, { transform: numberOr(0) });
  readonly max = input(1000, { transform: numberOr(1000) });
  readonly step = input(25, { transform: numberOr(25) });
  readonly format = input<(value: number) => string>(depositText);
  readonly decLabel = input<string>();
  readonly incLabel = input<string>();

  protected readonly text = computed(() => this.format()(this.value()));

  protected press(direction: 1 | -1): void {
    const next = this.value() + direction * this.step();
    this.value.set(Math.min(Math.max(next, this.min()), this.max()));
  }
}

export function depositText(euros: number): string {
  return euros === 0 ? translate('NESSUNA CAPARRA') : translate('{n} €', { n: euros });
}
