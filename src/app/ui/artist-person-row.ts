import { NgTemplateOutlet } from '@angular/common';
import { booleanAttribute, Component, input, output } from '@angular/core';
import { type Params, RouterLink } from '@angular/router';
import type { PersonRow } from '../domain/artists/artist-rows.ts';
import { Avatar } from './avatar.ts';
import { BooksBadge } from './books-badge.ts';
import { PersonRowWidget } from './person-row.ts';

/** An artist in a list, such as a team or search results. */
@Component({
  selector: 'vl-artist-person-row',
  imports: [Avatar, BooksBadge, NgTemplateOutlet, PersonRowWidget, RouterLink],
  template: `
    @if (link(); as target) {
      <a
        vl-person-row
        [name]="person().name"
        [sub]="person().sub"
        [routerLink]="target"
        [queryParams]="queryParams()"
      >
        <ng-container ngProjectAs="[row-lead]" [ngTemplateOutlet]="avatar" />
        <ng-container ngProjectAs="[row-trail]" [ngTemplateOutlet]="books" />
      </a>
    } @else if (static()) {
      <div vl-person-row [name]="person().name" [sub]="person().sub">
        <ng-container ngProjectAs="[row-lead]" [ngTemplateOutlet]="avatar" />
        <ng-container ngProjectAs="[row-trail]" [ngTemplateOutlet]="books" />
      </div>
    } @else {
      <button type="button" vl-person-row [name]="person().name" [sub]="person().sub" (click)="open.emit()">
        <ng-container ngProjectAs="[row-lead]" [ngTemplateOutlet]="avatar" />
        <ng-container ngProjectAs="[row-trail]" [ngTemplateOutlet]="books" />
      </button>
    }
    <ng-template #avatar>
      <vl-avatar size="44" [name]="person().name" [styles]="person().styles" [src]="person().photoUrl" />
    </ng-template>
    <ng-template #books>
      <vl-books-badge [status]="person().books" [claimed]="person().claimed" [unclaimed]="unclaimed()" />
    </ng-template>
  `,
  host: { style: 'display: block' },
})
export class ArtistPersonRow {
  readonly person = input.required<PersonRow>();
  readonly link = input<string | readonly unknown[] | null>(null);
  readonly queryParams = input<Params | null>(null);
  readonly unclaimed = input<'hide' | 'label'>('hide');
  /** Without a link, renders a plain block instead of a button. */
  readonly static = input(false, { transform: booleanAttribute });
  readonly open = output();
}
