import { Component, booleanAttribute, input, output, viewChild } from '@angular/core';
import type { ArtistRequestDetail } from '../../../../../contract/requests.ts';
import { DEFAULT_TIME_ZONE } from '../../../domain/day-keys.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { ProposalForm } from './proposal-form.ts';

/** Answers a request with a price and dates. Each opening begins a proposal anew. */
@Component({
  selector: 'vl-proposal-sheet',
  imports: [ProposalForm, Sheet, SheetContent, SheetTitle, Tr],
  template: `
    <vl-sheet [open]="open()" (closed)="close()">
      <ng-template vlSheetContent>
        <vl-sheet-title>{{ 'La tua proposta' | tr }}</vl-sheet-title>
        @if (request(); as request) {
          <vl-proposal-form [request]="request" [tz]="tz()" (sent)="sent.emit($event)" />
        }
      </ng-template>
    </vl-sheet>
  `,
})
export class ProposalSheet {
  readonly open = input(false, { transform: booleanAttribute });
  readonly request = input<ArtistRequestDetail | null>(null);
  readonly tz = input(DEFAULT_TIME_ZONE);
  readonly sent = output<ArtistRequestDetail>();
  readonly closed = output();

  private readonly form = viewChild(ProposalForm);

  protected close(): void {
    if (!this.form()?.busy()) this.closed.emit();
  }
}
