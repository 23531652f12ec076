import { Component, computed, input } from '@angular/core';
import { RouterLink } from '@angular/router';
import { Logo } from '../../ui/logo.ts';
import { Tr } from '../../ui/tr.ts';
import type { NavEntry, NavGroup } from '../navigation/navigation-model.ts';

/** Side navigation of a signed-in area, on wide screens. */
@Component({
  selector: 'vl-rail',
  imports: [Logo, RouterLink, Tr],
  template: `
    <nav class="sc" [attr.aria-label]="label() || ('Navigazione' | tr)">
      <a class="logo" [routerLink]="homeLink()">
        <vl-logo width="76" />
      </a>
      @for (block of blocks(); track $index) {
        <div class="block" [class.is-foot]="block.items === bottom()">
          @if (block.caption) {
            <p class="caption">{{ block.caption }}</p>
          }
          @for (item of block.items; track item.link) {
            <a
              class="entry"
              [routerLink]="item.link"
              [queryParams]="item.query"
              [class.is-active]="item.active"
              [attr.aria-current]="item.active ? 'page' : null"
            >
              <span class="mark" aria-hidden="true"></span>
              <span class="text">{{ item.label }}</span>
            </a>
          }
        </div>
      }
    </nav>
  `,
  styleUrl: './rail.css',
})
export class Rail {
  readonly groups = input<readonly NavGroup[]>([]);
  /** Entries at the bottom of the rail. */
  readonly bottom = input<readonly NavEntry[]>([]);
  readonly homeLink = input('/');
  readonly label = input<string>();

  protected readonly blocks = computed((): readonly NavGroup[] =>
    this.bottom().length ? [...this.groups(), { items: this.bottom() }] : this.groups(),
  );
}
