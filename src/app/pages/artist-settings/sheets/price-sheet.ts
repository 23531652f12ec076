import { Component, computed, inject, input } from '@angular/core';
import type { ArtistSettings } from '../../../../../contract/settings.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { formState } from '../../../ui/form-state.ts';
import { SheetTitle } from '../../../ui/sheet.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { SettingsDesk } from '../settings/settings-desk.ts';
import { priceRangeFields, priceRangeIntent, priceRangeProblem, type PriceFields } from './price-range.ts';

/** Sheet for the usual price range of the artist's work. */
@Component({
  selector: 'vl-settings-price',
  imports: [Button, FieldLabel, SheetTitle, TextInput, Tr],
  template: `
    <vl-sheet-title>{{ 'Fascia di prezzo' | tr }}</vl-sheet-title>
    <p class="vl-p-help">
      {{
        'Da quanto a quanto costa di solito un tuo lavoro. Chi ha un budget sotto il minimo non ti trova tra i risultati.'
          | tr
      }}
    </p>
    <form class="vl-fields" novalidate (submit)="savePrice($event)">
      <div>
        <div class="vl-pair">
          @for (end of ends; track end.field) {
            <div>
              <label vl-field-label [attr.for]="'price-' + end.field">{{ end.label | tr }}</label>
              <input
                #typed
                vl-input
                inputmode="numeric"
                autocomplete="off"
                maxlength="9"
                [id]="'price-' + end.field"
                [value]="fields()[end.field]"
                [invalid]="priceIssue()?.field === end.field"
                [attr.aria-describedby]="priceIssue()?.field === end.field ? 'price-problem' : null"
                (input)="type(end.field, typed.value)"
              />
            </div>
          }
        </div>
        @if (priceIssue(); as found) {
          <p class="vl-problem" role="alert" id="price-problem">{{ found.message }}</p>
        }
      </div>
      <button type="submit" vl-button="primary-md" block [disabled]="!priceIntent()">
        {{ 'Salva la fascia' | tr }}
      </button>
    </form>
  `,
  styleUrl: './sheet-body.css',
})
export class PriceSheet {
  readonly settings = input.required<ArtistSettings>();

  private readonly desk = inject(SettingsDesk);
  protected readonly ends = [
    { field: 'min', label: msg('Da (€)') },
    { field: 'max', label: msg('A (€)') },
  ] as const;
  private readonly before = formState(() => this.settings());
  protected readonly fields = formState(() => priceRangeFields(this.before()));
  protected readonly priceIssue = computed(() => priceRangeProblem(this.fields()));
  protected readonly priceIntent = computed(() => priceRangeIntent(this.before(), this.fields()));

  protected type(field: keyof PriceFields, value: string): void {
    this.fields.update((fields) => ({ ...fields, [field]: value }));
  }

  protected savePrice(event: Event): void {
    event.preventDefault();
    const intent = this.priceIntent();
    if (!intent) return;
    this.desk.save(intent);
    this.desk.closeSheet();
  }
}
