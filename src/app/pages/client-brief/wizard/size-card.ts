import { Component, input, output } from '@angular/core';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { OptionButton } from '../../../ui/option-buttons.ts';
import { Stage } from '../../../ui/stage.ts';
import { Slider } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import type { SizeRow } from '../size-rows.ts';

/** Sets one size in centimetres, and previews how much of the zone it covers. */
@Component({
  selector: 'vl-size-card',
  imports: [Button, Card, OptionButton, Slider, Stage, Tr],
  templateUrl: './size-card.html',
  styleUrl: './size-card.css',
})
export class SizeCard {
  readonly row = input.required<SizeRow>();
  readonly expand = output();
  readonly size = output<number>();

  protected slide(cm: number): void {
    if (Number.isFinite(cm)) this.size.emit(cm);
  }
}
