import { Component } from '@angular/core';

@Component({
  selector: 'vl-divider',
  template: '',
  styles: `
    @layer vl-ui {
      :host {
        display: block;
        height: 1px;
        margin: 10px 0 18px;
        background: var(--vl-surface);
      }
    }
  `,
  host: { role: 'separator' },
})
export class Divider {}
