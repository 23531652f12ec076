import { Component, computed, inject, input } from '@angular/core';
import { NOTICE_MAX_HOURS } from '../../../../../contract/limits.ts';
import type { ArtistSettings } from '../../../../../contract/settings.ts';
import { Button } from '../../../ui/button.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { formState } from '../../../ui/form-state.ts';
import { SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { noticeIntent } from '../settings/booking-rows.ts';
import { SettingsDesk } from '../settings/settings-desk.ts';

/**
 * Sheet for the cancellation notice: how many hours before an appointment clients can still cancel without
 * losing their deposit.
 */
@Component({
  selector: 'vl-settings-notice',
  imports: [Button, FieldLabel, SheetTitle, TextInput, Tr],
  template: `
    <vl-sheet-title>{{ 'Preavviso di disdetta' | tr }}</vl-sheet-title>
    <p class="vl-p-help">
      {{ 'Fino a quante ore prima dell’appuntamento il cliente può disdire senza perdere la caparra.' | tr }}
    </p>
    <form class="vl-fields" (submit)="saveNotice($event)">
      <div>
        <label vl-field-label for="notice-hours">{{ 'Ore di preavviso' | tr }}</label>
        <input
          #field
          vl-input
          id="notice-hours"
          inputmode="numeric"
          autocomplete="off"
          [value]="text()"
          [invalid]="isWrong()"
          [attr.aria-describedby]="isWrong() ? 'notice-problem' : null"
          (input)="text.set(field.value)"
        />
        @if (isWrong()) {
          <p class="vl-problem" role="alert" id="notice-problem">
            {{ 'Scrivi un numero di ore tra 1 e 720 (trenta giorni).' | tr }}
          </p>
        }
      </div>
      <button type="submit" vl-button="primary-md" block [disabled]="!hours()">{{ 'Salva' | tr }}</button>
    </form>
  `,
  styleUrl: './sheet-body.css',
})
export class NoticeSheet {
  readonly settings = input.required<ArtistSettings>();

  private readonly desk = inject(SettingsDesk);
  protected readonly text = formState(() => String(this.settings().booking.cancellationHours));
  protected readonly hours = computed(() => noticeHours(this.text()));
  protected readonly isWrong = computed(() => this.text() !== '' && !this.hours());

  protected saveNotice(event: Event): void {
    event.preventDefault();
    const hours = this.hours();
    if (!hours) return;
    this.desk.save(noticeIntent(hours));
    this.desk.closeSheet();
  }
}

/** Parses hours of notice. Returns null if the number is invalid or out of range. */
export function noticeHours(typed: string): number | null {
  const text = typed.trim();
  const hours = /^\d{1,3}$/.test(text) ? Number(text) : 0;
  return hours >= 1 && hours <= NOTICE_MAX_HOURS ? hours : null;
}
