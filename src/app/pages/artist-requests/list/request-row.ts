import { NgTemplateOutlet } from '@angular/common';
import { Component, booleanAttribute, input, output } from '@angular/core';
import { type Params, RouterLink } from '@angular/router';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Checkbox } from '../../../ui/checkbox.ts';
import { DividedRow } from '../../../ui/divided-row.ts';
import { Tr } from '../../../ui/tr.ts';
import type { RequestRowView } from '../request-rows.ts';
import { watchLongPress } from './long-press.ts';

/** A request in the list. While several are being selected, it is a checkbox instead of a link. */
@Component({
  selector: 'vl-request-row',
  imports: [BadgeLabel, Checkbox, DividedRow, NgTemplateOutlet, RouterLink, Tr],
  template: `
    @if (selecting()) {
      <button
        type="button"
        role="checkbox"
        vl-divided-row
        edge="top"
        [attr.aria-checked]="selected()"
        (click)="toggle.emit()"
      >
        <span class="lead"><vl-checkbox [checked]="selected()" /></span>
        <ng-container [ngTemplateOutlet]="lines" />
      </button>
    } @else {
      <a vl-divided-row edge="top" [routerLink]="link()" [queryParams]="queryParams()">
        <span class="lead fit" [class.is-strong]="row().strong">
          <span class="visually-hidden">{{ 'Fit' | tr }}&ngsp;</span>{{ row().fit }}
        </span>
        <ng-container [ngTemplateOutlet]="lines" />
      </a>
    }
    <ng-template #lines>
      <span class="text">
        <span class="title">{{ row().title }}</span>
        @if (row().unread; as unread) {
          <vl-badge tone="lime-solid">{{ unread }}</vl-badge>
        }
        @if (row().spec; as spec) {
          <span>{{ spec }}</span>
        }
        @if (row().meta; as meta) {
          <span class="meta">{{ meta }}</span>
        }
      </span>
    </ng-template>
  `,
  styleUrl: './request-row.css',
})
export class RequestRow {
  readonly row = input.required<RequestRowView>();
  readonly link = input<string | readonly unknown[] | null>(null);
  readonly queryParams = input<Params | null>(null);
  readonly selecting = input(false, { transform: booleanAttribute });
  readonly selected = input(false, { transform: booleanAttribute });
  readonly longPress = output();
  readonly toggle = output();

  constructor() {
    watchLongPress(this.selecting, () => this.longPress.emit());
  }
}
