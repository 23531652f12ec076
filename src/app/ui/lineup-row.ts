import { NgTemplateOutlet } from '@angular/common';
import { Component, input, output } from '@angular/core';
import { type Params, RouterLink } from '@angular/router';
import type { LineupRow } from '../domain/artists/artist-rows.ts';

/** An artist in a line-up and their free slots, in one line. */
@Component({
  selector: 'vl-lineup-row',
  imports: [NgTemplateOutlet, RouterLink],
  template: `
    @if (link(); as target) {
      <a class="row" [routerLink]="target" [queryParams]="queryParams()">
        <ng-container [ngTemplateOutlet]="line" />
      </a>
    } @else {
      <button type="button" class="row" (click)="open.emit()">
        <ng-container [ngTemplateOutlet]="line" />
      </button>
    }
    <ng-template #line>
      <span class="name">{{ row().name }}</span>
      @if (row().meta; as meta) {
        <span class="meta" [class.is-full]="row().full">{{ meta }}</span>
      }
    </ng-template>
  `,
  styleUrl: './lineup-row.css',
  host: { '[class]': '"v-" + variant()' },
})
export class LineupRowWidget {
  readonly row = input.required<LineupRow>();
  readonly variant = input<'convention' | 'suggest'>('convention');
  readonly link = input<string | readonly unknown[] | null>(null);
  readonly queryParams = input<Params | null>(null);
  readonly open = output();
}
