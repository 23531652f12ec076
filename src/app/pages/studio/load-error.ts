import { Component, input, output } from '@angular/core';
import { ErrorState } from '../../ui/error-state.ts';
import { Tr } from '../../ui/tr.ts';

@Component({
  selector: 'vl-studio-load-error',
  imports: [ErrorState, Tr],
  template: `
    <vl-error-state [heading]="heading() ?? ('Non si è caricato' | tr)" (retry)="retry.emit()">
      {{ text() ?? ('Controlla la connessione e riprova: il resto resta com’era.' | tr) }}
    </vl-error-state>
  `,
  host: { style: 'display: block' },
})
export class StudioLoadError {
  readonly heading = input<string>();
  readonly text = input<string>();
  readonly retry = output();
}
