import { Component, computed, inject, input } from '@angular/core';
import { PAY_NOTE_MAX } from '../../../../../contract/limits.ts';
import type { ArtistSettings, PaymentSettings } from '../../../../../contract/settings.ts';
import { changedFields } from '../../../domain/changes.ts';
import { Button } from '../../../ui/button.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { formState } from '../../../ui/form-state.ts';
import { SheetTitle } from '../../../ui/sheet.ts';
import { TextArea, TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { saveFields } from '../settings/intents.ts';
import { SettingsDesk } from '../settings/settings-desk.ts';
import { normalizePayLink, payLinkValid } from './pay-link.ts';

/** Sheet for the link to the artist's own payment page, where clients pay the deposit. */
@Component({
  selector: 'vl-settings-pay-link',
  imports: [Button, FieldLabel, SheetTitle, TextArea, TextInput, Tr],
  template: `
    <vl-sheet-title>{{ 'Link per la caparra' | tr }}</vl-sheet-title>
    <p class="vl-p-help">
      {{
        'Il tuo link personale di PayPal, Revolut, Satispay o simili. Il cliente lo apre quando conferma la data: i soldi arrivano direttamente a te, Vellora non li vede.'
          | tr
      }}
    </p>
    <form class="vl-fields" novalidate (submit)="saveLink($event)">
      <div>
        <label vl-field-label for="pay-link">{{ 'Link' | tr }}</label>
        <input
          #field
          vl-input
          id="pay-link"
          inputmode="url"
          autocomplete="off"
          autocapitalize="none"
          spellcheck="false"
          placeholder="paypal.me/iltuonome"
          [value]="text()"
          [invalid]="isWrong()"
          [attr.aria-describedby]="isWrong() ? 'pay-link-problem' : null"
          (input)="text.set(field.value)"
        />
        @if (isWrong()) {
          <p class="vl-problem" role="alert" id="pay-link-problem">
            {{
              'Il link non sembra completo: deve avere un dominio, per esempio {link}'
                | tr: { link: 'paypal.me/iltuonome' }
            }}
          </p>
        }
      </div>
      <div>
        <label vl-field-label for="pay-note" [suffix]="'· facoltativa' | tr">
          {{ 'Nota per il cliente' | tr }}
        </label>
        <textarea
          #area
          vl-textarea
          h="70"
          id="pay-note"
          [maxLength]="noteMax"
          [placeholder]="'Nella causale scrivi nome e data.' | tr"
          [value]="note()"
          (input)="note.set(area.value)"
        ></textarea>
      </div>
      <button type="submit" vl-button="primary-md" block [disabled]="!linkOk()">{{ 'Salva' | tr }}</button>
      @if (settings().payments.link) {
        <button type="button" vl-button="text" class="danger" (click)="store({ link: null })">
          {{ 'Togli il link' | tr }}
        </button>
      }
    </form>
  `,
  styleUrl: './sheet-body.css',
})
export class PayLinkSheet {
  readonly settings = input.required<ArtistSettings>();

  private readonly desk = inject(SettingsDesk);
  /** Values when the sheet was opened. */
  private readonly before = formState(() => {
    const { link, note } = this.settings().payments;
    return { link, note };
  });
  protected readonly text = formState(() => this.before().link ?? '');
  protected readonly note = formState(() => this.before().note ?? '');
  /**
   * A note can be saved without a link, because it also helps clients who pay in other ways. Removing the
   * last note is allowed too.
   */
  protected readonly linkOk = computed(
    () =>
      payLinkValid(this.text()) &&
      [this.text(), this.note(), this.settings().payments.note].some((text) => text?.trim()),
  );
  protected readonly isWrong = computed(() => !payLinkValid(this.text()));
  protected readonly noteMax = PAY_NOTE_MAX;

  protected saveLink(event: Event): void {
    event.preventDefault();
    if (!this.linkOk()) return;
    const after = { link: normalizePayLink(this.text()) || null, note: this.note().trim() || null };
    this.store(changedFields(this.before(), after));
  }

  protected store(changes: Partial<Pick<PaymentSettings, 'link' | 'note'>>): void {
    this.desk.save(saveFields('payments', changes));
    this.desk.closeSheet();
  }
}
