import { Component, input, output } from '@angular/core';
import { Button } from '../../../ui/button.ts';
import { ListGroup, ListRow } from '../../../ui/list-row.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import type { OutsideAppointmentRow } from './outside-appointments.ts';

/**
 * Sheet that lists the appointments outside the new working hours, and asks whether to save the hours anyway.
 */
@Component({
  selector: 'vl-impostazioni-orari-sheet',
  imports: [Button, ListGroup, ListRow, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="cancel.emit()">
      <vl-sheet-title>{{ 'Restano fuori dalla giornata' | tr }}</vl-sheet-title>
      <p class="vl-p-help">{{ lead() }}</p>
      <div class="vl-fields">
        <vl-list-group>
          @for (row of rows(); track row.id) {
            <div vl-list-row [label]="row.who" [value]="row.when" [noBorder]="$last"></div>
          }
        </vl-list-group>
        <p class="vl-p-help">
          {{
            "Gli appuntamenti non vengono spostati né cancellati: restano dove sono, ma fuori dall'orario che accetta nuove prenotazioni."
              | tr
          }}
        </p>
        <button type="button" vl-button="primary-md" block (click)="apply.emit()">
          {{ 'Applica comunque' | tr }}
        </button>
        <button type="button" vl-button="text" block (click)="cancel.emit()">
          {{ 'Lascia come era' | tr }}
        </button>
      </div>
    </vl-sheet>
  `,
  styles: '.vl-fields { margin-top: 16px; }',
})
export class OutsideSheet {
  readonly lead = input.required<string>();
  readonly rows = input.required<readonly OutsideAppointmentRow[]>();
  readonly apply = output();
  readonly cancel = output();
}
