import { Component, ElementRef, inject, input } from '@angular/core';
import { Callout } from '../../ui/callout.ts';
import { Tr } from '../../ui/tr.ts';
import type { AuthField, AuthProblem } from './sign-in-rules.ts';

/**
 * Error message of a form. There is only one at a time, so its id is always "problema", and the invalid field
 * refers to it with `aria-describedby`.
 */
@Component({
  selector: 'vl-problem-note',
  imports: [Callout, Tr],
  template: `
    @if (problem(); as problem) {
      <vl-callout alert id="problema">{{ problem.message | tr }}</vl-callout>
    }
  `,
  styles: ':host { display: contents }',
})
export class ProblemNote {
  readonly problem = input.required<AuthProblem | null>();
}

/**
 * Returns a function that focuses a field of the current page. The input's id must be the name of the field.
 */
export function fieldFocus(): (field: AuthField | null) => void {
  const page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  return (field) => {
    if (field) page.querySelector<HTMLElement>(`#${field}`)?.focus();
  };
}
