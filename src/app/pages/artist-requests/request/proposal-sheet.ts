import { Component, input, output, viewChild } from '@angular/core';
import type { ArtistRequestDetail } from '../../../../../contract/requests.ts';
import { DEFAULT_TIME_ZONE } from '../../../domain/dates/day-keys.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { ProposalForm } from './proposal-form.ts';

/** Sheet for answering a request with a price and dates. */
@Component({
  selector: 'vl-proposal-sheet',
  imports: [ProposalForm, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="close()">
      <vl-sheet-title>{{ 'La tua proposta' | tr }}</vl-sheet-title>
      <vl-proposal-form [request]="request()" [tz]="tz()" (sent)="sent.emit($event)" />
    </vl-sheet>
  `,
})
export class ProposalSheet {
  readonly request = input.required<ArtistRequestDetail>();
  readonly tz = input(DEFAULT_TIME_ZONE);
  readonly sent = output<ArtistRequestDetail>();
  readonly closed = output();

  private readonly form = viewChild(ProposalForm);

  protected close(): void {
    if (!this.form()?.busy()) this.closed.emit();
  }
}
