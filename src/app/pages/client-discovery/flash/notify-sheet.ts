import { Component, computed, inject, input, model, output } from '@angular/core';
import type { Flash } from '../../../../../contract/discovery.ts';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { AlertAddressSheet } from '../../public-artist/alert-address-sheet.ts';
import {
  flashNotifyDoneText,
  flashNotifyKind,
  flashNotifySheetText,
  flashNotifyTitle,
} from './flash-board.ts';

/** Asks a visitor without an account for an email address, to notify them when the design is available. */
@Component({
  selector: 'vl-flash-notify-sheet',
  imports: [AlertAddressSheet],
  template: `
    <vl-alert-address-sheet
      [heading]="title()"
      [lead]="lead()"
      [(email)]="email"
      [request]="request"
      [doneText]="doneText"
      (closed)="closed.emit()"
    />
  `,
})
export class FlashNotifySheet {
  readonly flash = input.required<Flash>();
  readonly email = model.required<string>();
  readonly closed = output();

  private readonly api = inject(DiscoverApi);

  private readonly kind = computed(() => flashNotifyKind(this.flash()));
  protected readonly title = computed(() => flashNotifyTitle(this.kind()));
  protected readonly lead = computed(() => flashNotifySheetText(this.flash()));
  protected readonly request = (email: string) => {
    const { id, artist } = this.flash();
    return this.kind() === 'books'
      ? this.api.notifyWhenBooksOpen(artist.slug, email)
      : this.api.notifyWhenFlashAvailable(id, email);
  };
  protected readonly doneText = (email: string) => flashNotifyDoneText(this.kind(), email);
}
