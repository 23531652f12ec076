import { Component, inject } from '@angular/core';
import { Tr } from '../../ui/tr.ts';
import { BriefStore } from './brief-store.ts';

/** Says beside the button what a brief that is being sent waits for. It leaves by itself then, so it is no error. */
@Component({
  selector: 'vl-photo-wait',
  imports: [Tr],
  template: `
    @if (store.sending() && store.uploading()) {
      <p class="vl-p-help" role="status">{{ 'Aspetta che la foto finisca di caricarsi.' | tr }}</p>
    }
  `,
  styles: `
    :host:empty {
      display: none;
    }
  `,
})
export class PhotoWait {
  protected readonly store = inject(BriefStore);
}
