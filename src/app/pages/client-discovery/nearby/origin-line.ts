import { Component, inject, signal } from '@angular/core';
import { Button } from '../../../ui/button.ts';
import { Sentence } from '../../../ui/sentence.ts';
import { Tr } from '../../../ui/tr.ts';
import { AccountCitySheet } from '../account-city-sheet.ts';
import { OriginService } from '../origin.ts';

/** Shows the city from which a board's distances are measured, and lets the client change it. */
@Component({
  selector: 'vl-origin-line',
  imports: [AccountCitySheet, Button, Sentence, Tr],
  template: `
    <p aria-live="polite"><vl-sentence [text]="'Vicino a {city}' | tr" [value]="city()" /></p>
    <span aria-hidden="true">·</span>
    <button
      type="button"
      vl-button="link"
      h="32"
      aria-haspopup="dialog"
      [attr.aria-label]="'Cambia la città' | tr"
      (click)="isOpen.set(true)"
    >
      {{ 'Cambia' | tr }}
    </button>
    @if (isOpen()) {
      <vl-account-city-sheet (closed)="isOpen.set(false)" />
    }
  `,
  styles: `
    :host {
      display: flex;
      gap: 6px;
      align-items: center;
      color: var(--vl-muted);
      font-size: var(--vl-size-help);
    }
  `,
})
export class OriginLine {
  protected readonly city = inject(OriginService).city;
  protected readonly isOpen = signal(false);
}
