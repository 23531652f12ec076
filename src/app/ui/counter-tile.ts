import { Component, input } from '@angular/core';

@Component({
  selector: 'vl-counter-tile',
  template: `
    <span class="number">{{ n() }}</span>
    <span class="label">{{ label() }}</span>
  `,
  styles: `
    @layer vl-ui {
      :host {
        display: flex;
        flex: 1;
        flex-direction: column;
        gap: 5px;
        min-width: 0;
        padding: 13px 12px;
        border-radius: var(--vl-round-card);
        background: var(--vl-deep);
      }
      .number {
        color: var(--vl-lime);
        font-family: var(--vl-font-display);
        font-size: calc(30rem / 16);
        font-weight: 600;
        line-height: 0.9;
      }
      :host(.t-text) .number {
        color: var(--vl-cream);
      }
      :host(.t-warn) .number {
        color: var(--vl-amber);
      }
      .label {
        color: var(--vl-muted);
        font-size: var(--vl-size-note);
        line-height: 1.3;
      }
    }
  `,
  host: { '[class]': '"t-" + tone()' },
})
export class CounterTile {
  readonly n = input<string | number>('');
  readonly label = input('');
  readonly tone = input<'lime' | 'text' | 'warn'>('lime');
}
