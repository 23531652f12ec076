import { Component, booleanAttribute, input, output } from '@angular/core';
import type { SmartFillSummary } from '../domain/bookings/smart-fill.ts';
import { Button } from './button.ts';
import { Callout } from './callout.ts';
import { KeyValue } from './key-values.ts';
import { Sheet, SheetTitle } from './sheet.ts';
import { Spinner } from './spinner.ts';
import { Tr } from './tr.ts';
import { Well } from './well.ts';

/** Summary of a free slot before it is offered to a client. */
@Component({
  selector: 'vl-smartfill-sheet',
  imports: [Button, Callout, KeyValue, Sheet, SheetTitle, Spinner, Tr, Well],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Proponi questo slot' | tr }}</vl-sheet-title>
      <vl-well>
        <vl-kv-row [label]="'Cliente' | tr">{{ vm().who }}</vl-kv-row>
        <vl-kv-row [label]="'Progetto' | tr" tone="soft">{{ vm().what }}</vl-kv-row>
        <vl-kv-row [label]="'Quando' | tr" tone="soft">{{ vm().when }}</vl-kv-row>
        <vl-kv-row [label]="'Durata' | tr" tone="soft">{{ vm().duration }}</vl-kv-row>
      </vl-well>
      @if (error(); as text) {
        <vl-callout alert [heading]="errorTitle() ?? ('Proposta non inviata' | tr)">
          {{ text | tr }}
        </vl-callout>
      }
      <button
        type="button"
        vl-button
        block
        [disabled]="sending()"
        [attr.aria-busy]="sending() || null"
        (click)="send.emit()"
      >
        @if (sending()) {
          <vl-spinner />
        }
        {{ 'Invia proposta' | tr }}
      </button>
      <p class="vl-footnote">{{ 'Lo slot resta libero finché il cliente non accetta.' | tr }}</p>
    </vl-sheet>
  `,
  styles: `
    @layer vl-widget {
      vl-callout,
      button {
        margin-top: 14px;
      }
      .vl-footnote {
        margin-top: 10px;
      }
    }
  `,
})
export class SmartfillSheet {
  readonly vm = input.required<SmartFillSummary>();
  readonly sending = input(false, { transform: booleanAttribute });
  readonly error = input<string | null>(null);
  readonly errorTitle = input<string>();
  readonly send = output();
  readonly closed = output();
}
