import { Component, input, output } from '@angular/core';
import { LOCALE_NAMES, LOCALES, type LocaleCode } from '../../../domain/locales.ts';
import { OptionList, OptionRow } from '../../../ui/option-list.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';

@Component({
  selector: 'vl-account-language-sheet',
  imports: [OptionList, OptionRow, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Lingua' | tr }}</vl-sheet-title>
      <p class="vl-p-help">
        {{ 'Cambia subito la lingua dell’app e quella delle email che ti scrivo.' | tr }}
      </p>
      <vl-option-list atOnce class="fields" [label]="'Lingua' | tr">
        @for (locale of locales; track locale) {
          <button vl-option-row [lang]="locale" [selected]="locale === value()" (click)="picked.emit(locale)">
            {{ names[locale] }}
          </button>
        }
      </vl-option-list>
    </vl-sheet>
  `,
  styleUrl: './sheets.css',
})
export class AccountLanguageSheet {
  readonly value = input.required<LocaleCode>();
  readonly picked = output<LocaleCode>();
  readonly closed = output();

  protected readonly locales = LOCALES;
  protected readonly names = LOCALE_NAMES;
}
