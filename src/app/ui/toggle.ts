import {
  Component,
  InjectionToken,
  booleanAttribute,
  computed,
  forwardRef,
  inject,
  input,
  model,
} from '@angular/core';
import { HAPTIC_TAP } from './haptic-tap.ts';
import { uniqueId } from './unique-id.ts';

/** The label and the blocked state that a switch takes from the row around it. */
interface LabelledRow {
  readonly labelId: string;
  readonly blocked: () => boolean;
}

export const VL_TOGGLE_ROW = new InjectionToken<LabelledRow>('toggle row');

/** A switch. While blocked, it always looks off and ignores clicks. */
@Component({
  selector: 'button[vl-toggle]',
  template: '<span class="knob"></span>',
  styleUrl: './toggle.css',
  host: {
    type: 'button',
    role: 'switch',
    class: 'vl-touch',
    '[class]': 'hostClass()',
    '[attr.aria-checked]': 'on()',
    '[attr.aria-disabled]': 'isBlocked() || null',
    '[attr.aria-labelledby]': 'row?.labelId',
    '(click)': 'flip()',
  },
})
export class Toggle {
  readonly checked = model(false);
  readonly size = input<'md' | 'sm'>('md');
  readonly onFill = input<'dim' | 'tint'>('dim');
  readonly onEdge = input<'lime' | 'soft'>('lime');
  readonly blocked = input(false, { transform: booleanAttribute });

  private readonly hapticTap = inject(HAPTIC_TAP);
  protected readonly row = inject(VL_TOGGLE_ROW, { optional: true });
  protected readonly isBlocked = computed(() => this.blocked() || (this.row?.blocked() ?? false));
  protected readonly on = computed(() => this.checked() && !this.isBlocked());
  protected readonly hostClass = computed(() =>
    [
      `sz-${this.size()} fill-${this.onFill()} edge-${this.onEdge()}`,
      this.on() && 'is-on',
      this.isBlocked() && 'is-blocked',
    ]
      .filter(Boolean)
      .join(' '),
  );

  protected flip(): void {
    if (this.isBlocked()) return;
    this.hapticTap();
    this.checked.update((checked) => !checked);
  }
}

/** A switch with its label and an optional explanation. */
@Component({
  selector: 'vl-toggle-row',
  template: `
    <div class="text">
      <div class="label" [id]="labelId">{{ label() }}</div>
      @if (sub()) {
        <div class="sub">{{ sub() }}</div>
      }
    </div>
    <ng-content />
  `,
  styles: `
    @layer vl-ui {
      :host {
        display: flex;
        gap: 12px;
        align-items: center;
        justify-content: space-between;
      }
      .text {
        min-width: 0;
      }
      .label {
        color: var(--vl-cream);
        font-size: var(--vl-size-row);
        line-height: 1.4;
      }
      .sub {
        margin-top: 3px;
        color: var(--vl-muted);
        font-size: var(--vl-size-note);
        line-height: 1.4;
      }
      :host(.f-md) .label {
        font-weight: 500;
        line-height: 1.35;
      }
      :host(.f-sheet) .label {
        font-size: var(--vl-size-body);
      }
      :host(.is-blocked) .label {
        color: var(--vl-muted);
      }
    }
  `,
  host: { '[class]': "'f-' + font()", '[class.is-blocked]': 'blocked()' },
  providers: [{ provide: VL_TOGGLE_ROW, useExisting: forwardRef(() => ToggleRow) }],
})
export class ToggleRow implements LabelledRow {
  readonly label = input.required<string>();
  readonly sub = input<string>();
  readonly font = input<'md' | 'auth' | 'sheet' | 'studio'>('md');
  readonly blocked = input(false, { transform: booleanAttribute });

  readonly labelId = uniqueId('toggle-label');
}
