import { Component, booleanAttribute, input, output } from '@angular/core';
import { Button } from './button.ts';
import { Callout } from './callout.ts';
import { Spinner } from './spinner.ts';

/** Submit button of a sheet. Shows the error of a failed attempt above it. */
@Component({
  selector: 'vl-send-button',
  imports: [Button, Callout, Spinner],
  template: `
    @if (error(); as text) {
      <vl-callout alert [heading]="failure()">{{ text }}</vl-callout>
    }
    <button type="button" vl-button block [attr.aria-busy]="busy() || null" (click)="send.emit()">
      @if (busy()) {
        <vl-spinner />&ngsp;
      }
      <ng-content />
    </button>
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      gap: 12px;
    }
  `,
})
export class SendButton {
  /** Heading of the error message. */
  readonly failure = input.required<string>();
  readonly error = input.required<string | null>();
  readonly busy = input(false, { transform: booleanAttribute });
  readonly send = output();
}
