import { Component, booleanAttribute, input } from '@angular/core';

/** Only looks like a check box. The row or button around it tells screen readers whether it is checked. */
@Component({
  selector: 'vl-checkbox',
  template: `{{ checked() ? '✓' : readonly() ? '—' : '' }}`,
  styles: `
    @layer vl-ui {
      :host {
        display: inline-grid;
        flex: none;
        place-items: center;
        width: 22px;
        height: 22px;
        border: 1px solid var(--vl-line-field);
        border-radius: var(--vl-round-check);
        font-size: var(--vl-size-help);
        line-height: 1;
      }
      :host(.is-readonly) {
        color: var(--vl-mark);
        font-weight: 700;
      }
      :host(.is-on) {
        border-color: var(--vl-lime);
        background: var(--vl-lime);
        color: var(--vl-ground);
      }
    }
  `,
  host: { 'aria-hidden': 'true', '[class.is-on]': 'checked()', '[class.is-readonly]': 'readonly()' },
})
export class Checkbox {
  readonly checked = input(false, { transform: booleanAttribute });
  readonly readonly = input(false, { transform: booleanAttribute });
}
