import { Component, input } from '@angular/core';

@Component({
  selector: 'label[vl-field-label], div[vl-field-label]',
  template: `<ng-content />
    @if (suffix(); as note) {
      <span>&ngsp;{{ note }}</span>
    }`,
  styles: `
    @layer vl-ui {
      :host {
        display: block;
        margin-bottom: 8px;
        color: var(--vl-muted);
        font-size: var(--vl-size-label);
        font-weight: 500;
      }
      span {
        color: var(--vl-dim);
      }
    }
  `,
})
export class FieldLabel {
  readonly suffix = input<string>();
}
