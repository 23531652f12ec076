import { Component, computed, inject, signal } from '@angular/core';
import { ListGroup, ListRow } from '../../ui/list-row.ts';
import { Tr } from '../../ui/tr.ts';
import { AccountCitySheet } from '../client-discovery/account-city-sheet.ts';
import { cityChoiceLabel } from '../client-discovery/city-choices.ts';
import { BriefStore } from './brief-store.ts';

/** Asks for the client's city. Without it, the distance to artists can't be limited. */
@Component({
  selector: 'vl-home-city',
  imports: [AccountCitySheet, ListGroup, ListRow, Tr],
  template: `
    <vl-list-group>
      <button
        type="button"
        vl-list-row
        chevron
        noBorder
        aria-haspopup="dialog"
        [label]="'La mia città' | tr"
        [value]="city()"
        (click)="isOpen.set(true)"
      ></button>
    </vl-list-group>
    @if (store.lacksCity()) {
      <p class="vl-warn-line">{{ 'Finché non la scegli, ti mostro artisti di tutta Italia.' | tr }}</p>
    }
    @if (isOpen()) {
      <vl-account-city-sheet
        [reason]="'Da qui misuro quanto sono lontani gli artisti.' | tr"
        (closed)="isOpen.set(false)"
      />
    }
  `,
  styles: `
    :host {
      display: block;
    }
    button {
      width: 100%;
    }
    .vl-warn-line {
      margin-top: 8px;
    }
  `,
})
export class HomeCity {
  protected readonly store = inject(BriefStore);
  protected readonly isOpen = signal(false);
  protected readonly city = computed(() => cityChoiceLabel(this.store.homeCity()));
}
