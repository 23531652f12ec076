import { Component, booleanAttribute, inject, input } from '@angular/core';
import { HAPTIC_TAP } from './haptic-tap.ts';
import { kindOr } from './input-values.ts';

/** A row in a short list of options: a sort order or a city. */
@Component({
  selector: 'button[vl-list-pick]',
  template: `
    @if (kind() === 'city') {
      <span class="place">
        <span class="name">{{ name() }}</span>
        @if (count()) {
          <span class="count">{{ count() }}</span>
        }
      </span>
      @if (km()) {
        <span class="km">{{ km() }}</span>
      }
    } @else {
      <span><ng-content /></span>
      @if (selected()) {
        <span aria-hidden="true">✓</span>
      }
    }
  `,
  styles: `
    @layer vl-ui {
      :host {
        display: flex;
        gap: 12px;
        align-items: center;
        justify-content: space-between;
        width: 100%;
        min-height: var(--vl-small);
        padding: 6px 14px;
        border: 1px solid var(--vl-line-faint);
        border-radius: var(--vl-round);
        background: var(--vl-deep);
        color: var(--vl-cream);
        font-size: var(--vl-size-help);
        line-height: 1.3;
        text-align: start;
      }
      :host(.is-on) {
        border-color: var(--vl-lime);
        background: var(--vl-lime-fill);
      }
      :host(.k-sort.is-on) {
        color: var(--vl-lime);
        font-weight: 600;
      }
      :host(.k-city) {
        min-height: 52px;
      }
      .place {
        flex: 1;
        min-width: 0;
      }
      .name,
      .count {
        display: block;
      }
      .name {
        font-size: var(--vl-size-row);
        font-weight: 600;
      }
      .count {
        margin-top: 2px;
        color: var(--vl-muted);
        font-size: var(--vl-size-fine);
      }
      .km {
        flex: none;
        color: var(--vl-lime);
        font-size: var(--vl-size-note);
        font-weight: 500;
      }
    }
  `,
  host: {
    type: 'button',
    class: 'vl-touch vl-lit',
    '[class]': "kind() === 'city' ? 'k-city' : 'k-sort'",
    '[class.is-on]': 'selected()',
    '[attr.aria-pressed]': 'selected()',
    '(click)': 'hapticTap()',
  },
})
export class ListPick {
  readonly kind = input('sort', { alias: 'vl-list-pick', transform: kindOr<'sort' | 'city'>('sort') });
  readonly selected = input(false, { transform: booleanAttribute });
  readonly name = input('');
  readonly count = input<string>();
  readonly km = input<string>();

  protected readonly hapticTap = inject(HAPTIC_TAP);
}
