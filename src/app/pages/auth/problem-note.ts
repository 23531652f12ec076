import { Component, ElementRef, inject, input } from '@angular/core';
import { Callout } from '../../ui/callout.ts';
import { Tr } from '../../ui/tr.ts';
import type { AuthField, AuthProblem } from './sign-in-rules.ts';

/**
 * What is wrong with a form. There is one problem at a time, so the note always has the id "problema": the
 * field that it speaks of names it as its description.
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

/** Moves the focus to a field of the page that is being created: its input has the field's name as id. */
export function fieldFocus(): (field: AuthField | null) => void {
  const page = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  return (field) => {
    if (field) page.querySelector<HTMLElement>(`#${field}`)?.focus();
  };
}
