import {
  Component,
  DOCUMENT,
  ElementRef,
  afterNextRender,
  booleanAttribute,
  inject,
  input,
  output,
} from '@angular/core';
import { Button } from './button.ts';
import { Tr } from './tr.ts';
import { uniqueId } from './unique-id.ts';

/** Offers to undo the last action. The parent decides how long the bar is shown. */
@Component({
  selector: 'vl-undo-bar',
  imports: [Button, Tr],
  template: `
    <span class="label" [id]="labelId" [class.wrap]="wrap()">{{ label() }}</span>
    <button type="button" vl-button="outline-lime-xs" (click)="undo.emit()">
      {{ actionLabel() || ('Annulla{_undo}' | tr: { _undo: '' }) }}
    </button>
  `,
  styleUrl: './undo-bar.css',
  host: { role: 'status', tabindex: '-1', '[attr.aria-labelledby]': 'labelId' },
})
export class UndoBar {
  readonly label = input.required<string>();
  readonly actionLabel = input<string>();
  readonly wrap = input(false, { transform: booleanAttribute });
  readonly undo = output<void>();

  protected readonly labelId = uniqueId('undo');

  constructor() {
    const bar = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const { body } = inject(DOCUMENT);
    afterNextRender(() => {
      // The action may have removed the focused element. Focusing the bar makes the undo button the next tab stop.
      const isLost = body.ownerDocument.activeElement === body && navigator.userActivation?.hasBeenActive;
      if (isLost) bar.focus({ preventScroll: true });
    });
  }
}
