import { Component, input, output } from '@angular/core';
import { RouterLink } from '@angular/router';
import { Tr } from '../../ui/tr.ts';
import type { NavEntry } from '../navigation/navigation-model.ts';

/** Bottom navigation of a signed-in area, on phones and in narrow windows. */
@Component({
  selector: 'vl-tab-bar',
  imports: [RouterLink, Tr],
  template: `
    <nav [attr.aria-label]="label() || ('Navigazione' | tr)">
      @for (item of items(); track item.link) {
        <a
          [routerLink]="item.link"
          [class.is-active]="item.active"
          [class.is-android]="android()"
          [attr.aria-current]="item.active ? 'page' : null"
          (click)="selected.emit(item)"
        >
          <span class="mark" aria-hidden="true"></span>
          {{ item.label }}
        </a>
      }
    </nav>
  `,
  styleUrl: './tab-bar.css',
})
export class TabBar {
  readonly items = input<readonly NavEntry[]>([]);
  readonly android = input(false);
  readonly label = input<string>();
  readonly selected = output<NavEntry>();
}
