import { Component, computed, input, output } from '@angular/core';
import type { Match } from '../../../../../contract/projects.ts';
import { clientFitReasons, compatibilityLabel } from '../../../domain/requests/fit.ts';
import { FitReasons } from '../../../ui/fit-reasons.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';

/** Explains how well an artist matches the brief. */
@Component({
  selector: 'vl-perche-sheet',
  imports: [FitReasons, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ match().artist.displayName }}</vl-sheet-title>
      <p class="vl-p-help">{{ '{fit} · stima sul brief che hai scritto.' | tr: { fit: fit() } }}</p>
      <vl-fit-reasons variant="why-stacked" [items]="reasons()" />
    </vl-sheet>
  `,
  styles: `
    vl-fit-reasons {
      display: block;
      margin-top: 16px;
    }
  `,
})
export class PercheSheet {
  readonly match = input.required<Match>();
  readonly closed = output();

  protected readonly fit = computed(() => compatibilityLabel(this.match().fitLabel));
  protected readonly reasons = computed(() => clientFitReasons(this.match().checks));
}
