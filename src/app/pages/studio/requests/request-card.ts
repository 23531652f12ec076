import { Component, booleanAttribute, input, output } from '@angular/core';
import { type Params, RouterLink } from '@angular/router';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Card } from '../../../ui/card.ts';
import type { StudioRequestCard } from './request-texts.ts';

/** Card with the summary of a request. If `link` is set, the whole card is clickable, with the button above it. */
@Component({
  selector: 'vl-studio-request-card',
  imports: [BadgeLabel, Button, Card, RouterLink],
  template: `
    @let request = card();
    <vl-card class="vl-sides">
      <div>
        <div class="state">
          <vl-badge [tone]="request.warn ? 'amber' : 'neutral'">{{ request.tag }}</vl-badge>
          <span class="vl-p-help">{{ request.age }}</span>
        </div>
        <h2>
          @if (link(); as target) {
            <a [routerLink]="target" [queryParams]="queryParams()">{{ request.title }}</a>
          } @else {
            {{ request.title }}
          }
        </h2>
        @if (request.spec) {
          <p class="spec">{{ request.spec }}</p>
        }
        <p class="vl-p-help">{{ request.who }}</p>
        <ng-content />
      </div>
      @if (request.cta) {
        <button
          type="button"
          vl-button="primary-s"
          block
          [attr.aria-label]="request.cta + ': ' + request.title"
          [disabled]="busy()"
          [attr.aria-busy]="busy() || null"
          (click)="action.emit()"
        >
          {{ request.cta }}
        </button>
      }
    </vl-card>
  `,
  styleUrl: './request-card.css',
})
export class StudioRequestCardView {
  readonly card = input.required<StudioRequestCard>();
  readonly busy = input(false, { transform: booleanAttribute });
  readonly link = input<readonly string[] | null>(null);
  readonly queryParams = input<Params | null>(null);
  readonly action = output();
}
