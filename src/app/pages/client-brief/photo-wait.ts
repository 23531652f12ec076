import { Component, inject } from '@angular/core';
import { Tr } from '../../ui/tr.ts';
import { BriefStore } from './brief-store.ts';

/**
 * Shown next to the send button while an image is still uploading. The brief is sent automatically after
 * that, so this isn't an error.
 */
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
