import { Component, booleanAttribute, input, output } from '@angular/core';
import { Button } from './button.ts';
import { Tr } from './tr.ts';

/** Offers to take the last action back. The page decides how long it stands. */
@Component({
  selector: 'vl-undo-bar',
  imports: [Button, Tr],
  template: `
    <span class="label" [class.wrap]="wrap()">{{ label() }}</span>
    <button type="button" vl-button="outline-lime-xs" (click)="undo.emit()">
      {{ actionLabel() || ('Annulla{_undo}' | tr: { _undo: '' }) }}
    </button>
  `,
  styleUrl: './undo-bar.css',
  host: { role: 'status' },
})
export class UndoBar {
  readonly label = input.required<string>();
  readonly actionLabel = input<string>();
  readonly wrap = input(false, { transform: booleanAttribute });
  readonly undo = output<void>();
}
