import { Component, computed, input, linkedSignal, output } from '@angular/core';
import type { ArtistRequest, RequestTab } from '../../../../../contract/requests.ts';
import { translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Spinner } from '../../../ui/spinner.ts';
import { StickyBar } from '../../../ui/sticky-bar.ts';
import { Tr } from '../../../ui/tr.ts';
import {
  type BulkAction,
  allDeclined,
  bulkActionLabel,
  bulkActionsForTab,
  deleteConfirmLabel,
  deleteWarningText,
  possibleFor,
  primaryBulkAction,
  selectionCountLabel,
} from '../bulk-actions.ts';

/** A second tap within this time is a double tap, not a confirmation. */
const WARNING_MS = 600;

@Component({
  selector: 'vl-bulk-bar',
  imports: [Button, Callout, Spinner, StickyBar, Tr],
  templateUrl: './bulk-bar.html',
  styleUrl: './bulk-bar.css',
})
export class BulkBar {
  readonly tab = input.required<RequestTab>();
  readonly requests = input.required<readonly ArtistRequest[]>();
  readonly selected = input.required<readonly string[]>();
  readonly busy = input<BulkAction | true | null>(null);
  readonly error = input<string | null>(null);
  readonly run = output<BulkAction>();
  readonly cancelled = output();

  protected readonly main = computed(() => primaryBulkAction(this.tab()));
  protected readonly bulkCta = computed(() => bulkActionLabel(this.main()));
  protected readonly hasExtras = computed(() => bulkActionsForTab(this.tab()).length > 1);
  protected readonly bulkLabel = computed(() => {
    const count = this.selected().length;
    return count ? selectionCountLabel(count) : translate('Scegli le richieste');
  });

  protected readonly canRunMain = computed(
    () => possibleFor(this.main(), this.requests(), this.selected()).length > 0,
  );
  protected readonly deletable = computed(() => allDeclined(this.requests(), this.selected()));
  /** Time of the first of the two taps that delete permanently. Reset when the selection changes. */
  private readonly armedAt = linkedSignal<readonly string[], number | null>({
    source: this.selected,
    computation: () => null,
  });
  protected readonly armedWarning = computed(() =>
    this.armedAt() === null ? null : deleteWarningText(this.selected().length),
  );
  protected readonly deleteLabel = computed(() =>
    this.armedAt() === null ? bulkActionLabel('delete') : deleteConfirmLabel(this.selected().length),
  );

  protected start(action: BulkAction): void {
    this.armedAt.set(null);
    this.run.emit(action);
  }

  protected deleteForGood(): void {
    const armedAt = this.armedAt();
    if (armedAt === null) this.armedAt.set(Date.now());
    else if (Date.now() - armedAt >= WARNING_MS) this.start('delete');
  }
}
