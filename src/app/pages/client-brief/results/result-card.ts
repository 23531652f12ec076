import { Component, booleanAttribute, computed, input, output } from '@angular/core';
import { type Params, RouterLink } from '@angular/router';
import { Avatar } from '../../../ui/avatar.ts';
import { BooksBadge } from '../../../ui/books-badge.ts';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import { Checkbox } from '../../../ui/checkbox.ts';
import { FitLabel } from '../../../ui/fit-label.ts';
import { Tr } from '../../../ui/tr.ts';
import type { ResultView } from './result-view.ts';

/** A matching artist. The whole upper part of the card is a checkbox that selects them. */
@Component({
  selector: 'vl-result-card',
  imports: [Avatar, BooksBadge, Button, Card, Checkbox, FitLabel, RouterLink, Tr],
  templateUrl: './result-card.html',
  styleUrl: './result-card.css',
})
export class ResultCard {
  readonly result = input.required<ResultView>();
  readonly selected = input(false, { transform: booleanAttribute });
  /** Whether the maximum number of artists is selected. */
  readonly full = input(false, { transform: booleanAttribute });
  readonly queryParams = input<Params | null>(null);
  readonly notifying = input(false, { transform: booleanAttribute });

  readonly toggle = output();
  readonly why = output();
  readonly notify = output();

  protected readonly isOut = computed(() => this.full() && !this.selected());
}
