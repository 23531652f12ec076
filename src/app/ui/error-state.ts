import { Component, booleanAttribute, input, output } from '@angular/core';
import { Button } from './button.ts';
import { Callout } from './callout.ts';
import { Tr } from './tr.ts';

/** An error message with a retry button. Without content, it asks the user to check the connection. */
@Component({
  selector: 'vl-error-state',
  imports: [Button, Callout, Tr],
  template: `
    <vl-callout alert [layout]="heading() ? 'block' : 'bar'" [heading]="heading()">
      <ng-content>{{ 'Controlla la connessione e riprova.' | tr }}</ng-content>
      @if (!final()) {
        <button callout-action type="button" vl-button="secondary-s" (click)="retry.emit()">
          {{ 'Riprova' | tr }}
        </button>
      }
    </vl-callout>
  `,
  styles: ':host { display: block }',
})
export class ErrorState {
  readonly heading = input<string>();
  /** Hides the retry button, for errors that a retry can't fix. */
  readonly final = input(false, { transform: booleanAttribute });
  readonly retry = output();
}
