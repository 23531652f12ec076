import { booleanAttribute, Component, input } from '@angular/core';
import { numberOr } from './input-values.ts';

/** Rows on a shared surface. */
@Component({
  selector: 'vl-list-group',
  template: `<ng-content />`,
  styles: `
    @layer vl-ui {
      :host {
        display: block;
        overflow: hidden;
        border-radius: var(--vl-round-card);
        background: var(--vl-deep);
      }
    }
  `,
})
export class ListGroup {}

/**
 * A row of a `vl-list-group`, with a label and a value. Its element determines whether it is a button, a link or plain
 * text.
 */
@Component({
  selector: 'button[vl-list-row], a[vl-list-row], div[vl-list-row]',
  template: `
    <ng-content select="[row-lead]" />
    @if (label()) {
      <span class="label">{{ label() }}</span>
    }
    <ng-content />
    @if (value()) {
      <span class="value"
        ><span>{{ value() }}</span
        >{{ chevron() ? ' ›' : '' }}</span
      >
    }
    <ng-content select="[row-trail]" />
  `,
  styleUrl: './list-row.css',
  host: {
    class: 'vl-lit',
    '[class]': '"p-" + pad()',
    '[class.is-danger]': 'danger()',
    '[class.is-truncated]': 'truncate()',
    '[class.has-border]': '!noBorder()',
    '[style.min-height.px]': 'minH()',
  },
})
export class ListRow {
  readonly label = input<string | null>();
  readonly value = input<string | null>();
  readonly minH = input(52, { transform: numberOr(52) });
  readonly pad = input<'14' | '13x14' | '11x13'>('14');
  readonly danger = input(false, { transform: booleanAttribute });
  readonly chevron = input(false, { transform: booleanAttribute });
  readonly noBorder = input(false, { transform: booleanAttribute });
  /** Keeps the label whole and truncates the value after two lines. */
  readonly truncate = input(false, { transform: booleanAttribute });
}
