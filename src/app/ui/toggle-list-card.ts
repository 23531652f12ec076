import { Component, input, linkedSignal, output } from '@angular/core';
import { ListGroup, ListRow } from './list-row.ts';
import { Toggle, ToggleRow } from './toggle.ts';

export interface ToggleItem {
  /** Key of the setting. */
  readonly id: string;
  readonly label: string;
  readonly sub?: string;
  readonly on: boolean;
  /** Shown, but can't be changed. */
  readonly blocked?: boolean;
}

export interface ToggleChange {
  readonly id: string;
  readonly value: boolean;
}

/** A list of settings that are on or off. The parent owns the values, and passes new items after a change. */
@Component({
  selector: 'vl-toggle-list-card',
  imports: [ListGroup, ListRow, Toggle, ToggleRow],
  template: `
    <vl-list-group>
      @for (item of shown(); track item.id) {
        <div vl-list-row pad="13x14" minH="0" [noBorder]="$last || variant() === 'wizard'">
          <vl-toggle-row font="studio" [label]="item.label" [sub]="item.sub" [blocked]="item.blocked">
            <button vl-toggle [checked]="item.on" (checkedChange)="flip(item.id, $event)"></button>
          </vl-toggle-row>
        </div>
      }
    </vl-list-group>
  `,
  styles: `
    @layer vl-widget {
      vl-toggle-row {
        flex: 1;
        min-width: 0;
      }
      :host(.v-wizard) vl-list-group {
        display: flex;
        flex-direction: column;
        gap: 2px;
        background: none;
      }
      :host(.v-wizard) [vl-list-row] {
        background: var(--vl-deep);
      }
    }
  `,
  host: { style: 'display: block', '[class]': '"v-" + variant()' },
})
export class ToggleListCard {
  readonly items = input.required<readonly ToggleItem[]>();
  readonly variant = input<'settings' | 'wizard'>('settings');
  readonly toggle = output<ToggleChange>();

  /** The items with the user's changes, until the parent passes new items. */
  protected readonly shown = linkedSignal(() => this.items());

  protected flip(id: string, value: boolean): void {
    this.shown.update((items) => setToggleItem(items, id, value));
    this.toggle.emit({ id, value });
  }
}

/** Returns the list with one switch changed. All other items stay the same objects. */
export function setToggleItem(items: readonly ToggleItem[], id: string, on: boolean): ToggleItem[] {
  return items.map((item) => (item.id === id ? { ...item, on } : item));
}
