import { booleanAttribute, Component, input, output } from '@angular/core';
import { Button } from './button.ts';
import { Callout } from './callout.ts';
import { EmptyState } from './empty-state.ts';
import { KeyValueList, type KeyValueRow } from './key-values.ts';
import { SectionTitle } from './section-title.ts';
import { Sheet } from './sheet.ts';
import { Tr } from './tr.ts';
import { uniqueId } from './unique-id.ts';

/** All answers of a brief, with an optional action below them. */
@Component({
  selector: 'vl-briefpieno-sheet',
  imports: [Button, Callout, EmptyState, KeyValueList, SectionTitle, Sheet, Tr],
  template: `
    <vl-sheet [labelledBy]="titleId" (closed)="closed.emit()">
      <vl-section-title [headingId]="titleId">{{ title() ?? ('Brief completo' | tr) }}</vl-section-title>
      @if (rows().length) {
        <vl-kv-list [items]="rows()" />
      } @else {
        <vl-empty-state variant="text" [text]="emptyText() ?? ('Il brief è ancora vuoto.' | tr)" />
      }
      @if (actionLabel()) {
        <div class="action">
          @if (actionNote()) {
            <p class="vl-p-help">{{ actionNote() }}</p>
          }
          @if (actionError()) {
            <vl-callout layout="bar" alert>{{ actionError() }}</vl-callout>
          }
          <button type="button" vl-button="secondary" block [disabled]="actionBusy()" (click)="action.emit()">
            {{ actionLabel() }}
          </button>
        </div>
      }
    </vl-sheet>
  `,
  styles: `
    @layer vl-widget {
      vl-section-title {
        margin-bottom: 8px;
      }
      .action {
        display: flex;
        flex-direction: column;
        gap: 10px;
        margin-top: 18px;
      }
    }
  `,
})
export class BriefpienoSheet {
  readonly rows = input<readonly KeyValueRow[]>([]);
  readonly title = input<string>();
  readonly emptyText = input<string>();
  readonly actionLabel = input('');
  readonly actionNote = input('');
  readonly actionError = input('');
  readonly actionBusy = input(false, { transform: booleanAttribute });

  readonly closed = output();
  readonly action = output();

  protected readonly titleId = uniqueId('briefpieno');
}
