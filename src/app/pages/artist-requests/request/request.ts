import { Component, computed, input } from '@angular/core';
import { OneRequest } from './one-request.ts';

/** A client's request. Another one begins anew, so that nothing begun for the first can end in the second. */
@Component({
  selector: 'vl-page-artist-richiesta',
  imports: [OneRequest],
  template: `
    @for (request of shown(); track request.id) {
      <vl-one-request [id]="request.id" />
    }
  `,
})
export class ArtistRequestPage {
  readonly id = input.required<string>();

  protected readonly shown = computed(() => [{ id: this.id() }]);
}
