import { Component, computed, inject, input } from '@angular/core';
import type { ArtistSettings } from '../../../../../contract/settings.ts';
import type { PaymentMethod } from '../../../../../contract/shared.ts';
import { PAYMENT_METHODS } from '../../../domain/requests/payment-methods.ts';
import { Chip } from '../../../ui/chip.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { paymentMethodLabel } from '../settings/account-rows.ts';
import { saveList } from '../settings/intents.ts';
import { SettingsDesk } from '../settings/settings-desk.ts';

@Component({
  selector: 'vl-settings-methods',
  imports: [Chip, ChipStrip, SheetTitle, Tr],
  template: `
    <vl-sheet-title>{{ 'Metodi accettati' | tr }}</vl-sheet-title>
    <p class="vl-p-help">
      {{ 'Come ti paga il cliente. Vellora non incassa niente: lo dici e basta.' | tr }}
    </p>
    <div class="vl-fields">
      @if (methodOptions().length) {
        <vl-chip-strip role="group" [label]="'Metodi' | tr">
          @for (method of methodOptions(); track method) {
            <button type="button" vl-chip="add" (click)="addMethod(method)">{{ label(method) }}</button>
          }
        </vl-chip-strip>
      } @else {
        <p class="line" role="status">{{ 'Li hai già messi tutti.' | tr }}</p>
      }
    </div>
  `,
  styleUrl: './sheet-body.css',
})
export class MethodsSheet {
  readonly settings = input.required<ArtistSettings>();

  private readonly desk = inject(SettingsDesk);
  private readonly methods = computed(() => this.settings().payments.methods);
  protected readonly methodOptions = computed(() =>
    PAYMENT_METHODS.filter((method) => !this.methods().includes(method)),
  );
  protected readonly label = paymentMethodLabel;

  protected addMethod(method: PaymentMethod): void {
    this.desk.save(saveList('payments', 'methods', this.methods(), [...this.methods(), method]));
  }
}
