import { Component, input } from '@angular/core';

export interface KeyValueRow {
  /** A short label in capital letters. */
  readonly key: string;
  readonly value: string;
}

/** One fact, with its label on the left and the projected value on the right. */
@Component({
  selector: 'vl-kv-row',
  template: '<span class="label">{{ label() }}</span><span class="value"><ng-content /></span>',
  styles: `
    @layer vl-ui {
      :host {
        display: flex;
        gap: 10px;
        align-items: baseline;
        justify-content: space-between;
        line-height: 1.75;
      }
      .label {
        color: var(--vl-muted);
        font-size: var(--vl-size-help);
      }
      .value {
        color: var(--vl-cream);
        font-size: var(--vl-size-row);
        font-weight: 600;
        text-align: end;
      }
      :host(.t-soft) .value {
        font-size: var(--vl-size-body);
        font-weight: 500;
      }
      :host(.t-lime) .value {
        color: var(--vl-lime);
      }
    }
  `,
  host: { '[class]': "'t-' + tone()" },
})
export class KeyValue {
  readonly label = input.required<string>();
  readonly tone = input<'strong' | 'soft' | 'lime'>('strong');
}

/** Several facts, one below the other. */
@Component({
  selector: 'vl-kv-list',
  template: `
    <dl>
      @for (row of items(); track $index) {
        <div>
          <dt>{{ row.key }}</dt>
          <dd>{{ row.value }}</dd>
        </div>
      }
    </dl>
  `,
  styles: `
    @layer vl-ui {
      :host {
        display: block;
      }
      div {
        display: flex;
        gap: 16px;
        align-items: baseline;
        justify-content: space-between;
        padding-block: 11px;
        border-bottom: 1px solid var(--vl-line-faint);
      }
      dt {
        flex: none;
        max-width: 45%;
        color: var(--vl-dim);
        font-size: var(--vl-size-caps);
        font-weight: 600;
        letter-spacing: 0.1em;
      }
      dd {
        min-width: 0;
        color: var(--vl-cream);
        font-size: var(--vl-size-body);
        font-weight: 500;
        line-height: 1.4;
        overflow-wrap: anywhere;
        text-align: end;
      }
    }
  `,
})
export class KeyValueList {
  readonly items = input<readonly KeyValueRow[]>([]);
}
