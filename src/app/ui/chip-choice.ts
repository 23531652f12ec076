import { Component, input, model } from '@angular/core';
import { Chip } from './chip.ts';
import { ChipStrip } from './chip-strip.ts';
import { SectionTitle } from './section-title.ts';

interface ChipOption<T> {
  readonly value: T;
  readonly label: string;
  readonly disabled?: boolean;
}

/** A question in a sheet that is answered by selecting one of several chips. */
@Component({
  selector: 'vl-chip-choice',
  imports: [Chip, ChipStrip, SectionTitle],
  template: `
    <vl-section-title size="sm" level="h3">{{ label() }}</vl-section-title>
    <vl-chip-strip role="radiogroup" [mode]="mode()" [label]="label()">
      @for (option of options(); track option.value) {
        <button
          type="button"
          vl-chip
          [selected]="option.value === value()"
          [blocked]="option.disabled"
          (click)="value.set(option.value)"
        >
          {{ option.label }}
        </button>
      }
    </vl-chip-strip>
  `,
  styleUrl: './chip-choice.css',
})
export class ChipChoice<T> {
  readonly label = input.required<string>();
  readonly options = input.required<readonly ChipOption<T>[]>();
  readonly value = model.required<T>();
  /** `scroll` keeps many chips on a single line on phones. */
  readonly mode = input<'wrap' | 'scroll'>('wrap');
}
