import { Component, input, output } from '@angular/core';
import { Tr } from '../../ui/tr.ts';

/** Round back button. It only emits `pressed`, and the parent navigates. */
@Component({
  selector: 'vl-back-button',
  imports: [Tr],
  template: `
    <button type="button" [attr.aria-label]="label() || ('Indietro' | tr)" (click)="pressed.emit()">
      <span aria-hidden="true">‹</span>
    </button>
  `,
  styles: `
    @layer vl-shell {
      :host {
        display: block;
        flex: none;
      }
      button {
        position: relative;
        display: grid;
        place-items: center;
        width: 34px;
        height: 34px;
        border: 1px solid var(--vl-line);
        border-radius: 50%;
        background: var(--vl-surface);
        color: var(--vl-cream);
        font-size: calc(20rem / 16);
        line-height: 1;
      }
      /* Makes the touch target larger than the visible circle. */
      button::after {
        content: '';
        position: absolute;
        inset: -6px;
      }
      span {
        translate: -0.5px -1px;
      }
      @media (hover: hover) {
        button:hover {
          border-color: var(--vl-lime-edge);
          color: var(--vl-lime);
        }
      }
    }
  `,
})
export class BackButton {
  readonly label = input<string>();
  readonly pressed = output<void>();
}
