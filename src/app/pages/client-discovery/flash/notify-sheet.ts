import { Component, computed, inject, input, model, output, signal } from '@angular/core';
import type { Flash } from '../../../../../contract/discovery.ts';
import { DiscoverApi } from '../../../core/api/discover-api.ts';
import { ALERT_FAILED_TEXT } from '../../../core/notify-alerts.ts';
import { Sending } from '../../../core/sending.ts';
import { Field } from '../../../ui/field.ts';
import { Tr } from '../../../ui/tr.ts';
import { accountEmailError } from '../../client-account/account-rules.ts';
import { VisitorSheet } from '../../public-artist/visitor-sheet.ts';
import {
  flashNotifyDoneText,
  flashNotifyKind,
  flashNotifySheetText,
  flashNotifyTitle,
} from './flash-board.ts';

/** Asks somebody without an account where to write when a design can be had. */
@Component({
  selector: 'vl-flash-notify-sheet',
  imports: [Field, Tr, VisitorSheet],
  template: `
    <vl-visitor-sheet
      [heading]="title()"
      [lead]="lead()"
      [action]="sending.busy() ? ('Un attimo…' | tr) : ('Avvisami' | tr)"
      [problem]="sending.error()"
      [busy]="sending.busy()"
      [done]="done()"
      (send)="submit()"
      (closed)="closed.emit()"
    >
      <ng-template>
        <vl-field
          autocomplete="email"
          [label]="'Email' | tr"
          [invalid]="!!sending.error()"
          [value]="email()"
          (valueChange)="write($event)"
        />
      </ng-template>
    </vl-visitor-sheet>
  `,
})
export class FlashNotifySheet {
  readonly flash = input.required<Flash>();
  readonly email = model.required<string>();
  readonly closed = output();

  private readonly api = inject(DiscoverApi);

  protected readonly sending = new Sending();
  private readonly sentTo = signal<string | null>(null);

  private readonly kind = computed(() => flashNotifyKind(this.flash()));
  protected readonly title = computed(() => flashNotifyTitle(this.kind()));
  protected readonly lead = computed(() => flashNotifySheetText(this.flash()));
  protected readonly done = computed(() => {
    const address = this.sentTo();
    return address && flashNotifyDoneText(this.kind(), address);
  });

  protected write(text: string): void {
    this.email.set(text);
    this.sending.forgive();
  }

  protected submit(): void {
    if (this.sending.busy()) return;
    const flash = this.flash();
    const address = this.email().trim();
    const problem = accountEmailError(address);
    if (problem) {
      this.sending.refuse(problem);
      return;
    }
    const request =
      this.kind() === 'books'
        ? this.api.notifyWhenBooksOpen(flash.artist.slug, address)
        : this.api.notifyWhenFlashAvailable(flash.id, address);
    this.sending.send(request, { fallback: ALERT_FAILED_TEXT, done: () => this.sentTo.set(address) });
  }
}
