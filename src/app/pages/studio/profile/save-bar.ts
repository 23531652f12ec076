import { Component, booleanAttribute, input } from '@angular/core';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { StickyBar } from '../../../ui/sticky-bar.ts';
import { Tr } from '../../../ui/tr.ts';

/** The save button of a form in a sheet, below the error if saving has failed. */
@Component({
  selector: 'vl-studio-save-bar',
  imports: [Button, Callout, StickyBar, Tr],
  template: `
    @if (error(); as text) {
      <vl-callout alert [heading]="failure()">{{ text }}</vl-callout>
    }
    <vl-sticky-bar variant="sheet">
      <button type="submit" vl-button block [disabled]="!ready()" [attr.aria-busy]="busy() || null">
        {{ busy() ? ('Salvo…' | tr) : ('Salva' | tr) }}
      </button>
    </vl-sticky-bar>
  `,
  // `contents` lets the bar stick within the form, instead of within this element.
  styles: ':host { display: contents }',
})
export class SaveBar {
  /** Heading of the error. */
  readonly failure = input.required<string>();
  readonly error = input.required<string | null>();
  readonly ready = input(false, { transform: booleanAttribute });
  readonly busy = input(false, { transform: booleanAttribute });
}
