import { Component, booleanAttribute, computed, input, output } from '@angular/core';
import type { Match } from '../../../../../contract/projects.ts';
import { clientFitReasons, compatibilityLabel, fitReasonsFromScore } from '../../../domain/fit.ts';
import { FitReasons } from '../../../ui/fit-reasons.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';

/** Why an artist fits the brief, or where not. */
@Component({
  selector: 'vl-perche-sheet',
  imports: [FitReasons, Sheet, SheetContent, SheetTitle, Tr],
  template: `
    <vl-sheet [open]="open() && match() !== null" (closed)="closed.emit()">
      <ng-template vlSheetContent>
        <vl-sheet-title>{{ match()?.artist?.displayName }}</vl-sheet-title>
        <p class="vl-p-help">{{ '{fit} · stima sul brief che hai scritto.' | tr: { fit: fit() } }}</p>
        <vl-fit-reasons variant="why-stacked" [items]="reasons()" />
      </ng-template>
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
  readonly open = input(false, { transform: booleanAttribute });
  readonly match = input<Match | null>(null);
  readonly closed = output();

  protected readonly fit = computed(() => compatibilityLabel(this.match()?.fitLabel ?? null));
  protected readonly reasons = computed(() => {
    const match = this.match();
    if (!match) return [];
    return match.checks.length ? clientFitReasons(match.checks) : fitReasonsFromScore(match.score);
  });
}
