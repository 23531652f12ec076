import { Component, input, output } from '@angular/core';
import { Failure } from '../../ui/failure.ts';
import { Tr } from '../../ui/tr.ts';

/** Shown when a part of the studio's data fails to load. */
@Component({
  selector: 'vl-studio-load-error',
  imports: [Failure, Tr],
  template: `
    <vl-failure [heading]="heading() ?? ('Non si è caricato' | tr)" (retry)="retry.emit()">
      {{ text() ?? ('Controlla la connessione e riprova: il resto resta com’era.' | tr) }}
    </vl-failure>
  `,
  host: { style: 'display: block' },
})
export class StudioLoadError {
  readonly heading = input<string>();
  readonly text = input<string>();
  readonly retry = output();
}
