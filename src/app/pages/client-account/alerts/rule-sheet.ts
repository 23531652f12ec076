import { Component, computed, input, output } from '@angular/core';
import type { AlertRule } from '../../../../../contract/discovery.ts';
import { Menu, MenuItem } from '../../../ui/menu.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { ruleDescription, ruleStatusLine, ruleTitle } from './rule-texts.ts';

/** Describes an alert, and lets the client pause or delete it. */
@Component({
  selector: 'vl-avvisi-rule-sheet',
  imports: [Menu, MenuItem, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      @let shown = rule();
      <vl-sheet-title>{{ title(shown) }}</vl-sheet-title>
      <p class="vl-p">{{ description(shown) }}</p>
      <p class="vl-data-lime" [class.is-paused]="!shown.active">{{ status(shown) }}</p>
      <vl-menu>
        @if (shown.kind !== 'WAITLIST') {
          <button vl-menu-item (click)="activeChange.emit(!shown.active)">
            {{ shown.active ? ('Metti in pausa' | tr) : ('Riattiva' | tr) }}
          </button>
        }
        @if (page(); as target) {
          <button vl-menu-item (click)="artist.emit(target.slug)">
            {{ 'Vai alla pagina di {name}' | tr: { name: target.displayName } }}
          </button>
        }
        <button vl-menu-item danger (click)="remove.emit()">
          {{ (shown.kind === 'WAITLIST' ? 'Togliti dalla lista d’attesa' : 'Elimina avviso') | tr }}
        </button>
      </vl-menu>
    </vl-sheet>
  `,
  styles: `
    .vl-data-lime {
      margin-top: 10px;
    }
    .is-paused {
      color: var(--vl-muted);
    }
  `,
})
export class AvvisiRuleSheet {
  readonly rule = input.required<AlertRule>();
  readonly activeChange = output<boolean>();
  /** Slug of the artist page to open. */
  readonly artist = output<string>();
  readonly remove = output();
  readonly closed = output();

  protected readonly title = ruleTitle;
  protected readonly description = ruleDescription;
  protected readonly status = ruleStatusLine;
  /** Null for style and city alerts, which aren't about a single artist. */
  protected readonly page = computed(() => {
    const { kind, artist, unclaimed } = this.rule();
    return kind === 'STYLE_RADAR' || kind === 'GUEST_SPOT_CITY' ? null : (artist ?? unclaimed);
  });
}
