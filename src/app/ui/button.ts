import { Component, booleanAttribute, computed, input, numberAttribute } from '@angular/core';
import { kindOr, numberOr } from './input-values.ts';
import { swallowClicks } from './swallow-clicks.ts';

export type ButtonKind =
  | 'primary'
  | 'primary-md'
  | 'primary-m'
  | 'primary-s'
  | 'primary-pill'
  | 'primary-pill-md'
  | 'primary-card'
  | 'secondary-card'
  | 'secondary'
  | 'secondary-cta'
  | 'secondary-14'
  | 'secondary-m10'
  | 'secondary-m'
  | 'secondary-m13'
  | 'secondary-s'
  | 'secondary-s500'
  | 'secondary-xs'
  | 'muted-m'
  | 'muted'
  | 'outline'
  | 'outline-xs'
  | 'outline-pill'
  | 'outline-lime-pill'
  | 'outline-lime-s'
  | 'outline-lime-xs'
  | 'outline-lime-pill-s'
  | 'ghost'
  | 'danger-outline'
  | 'connect'
  | 'text'
  | 'link'
  | 'back-link';

/** Kinds without a background or a border. */
const BARE_KINDS: readonly ButtonKind[] = ['text', 'link', 'back-link'];

/** Minimum width in pixels of a button that fills the free space in its row. Null if the button doesn't grow. */
type Grow = number | null;

/** The attribute `grow` without a value sets no minimum width. */
function growWidth(value: unknown): Grow {
  if (value == null || value === false) return null;
  return value === true ? 0 : numberAttribute(value, 0);
}

/** A button, or a link that looks like one. While disabled, it can still be focused but ignores clicks. */
@Component({
  selector: 'button[vl-button], a[vl-button]',
  template: `
    @if (kind() === 'back-link') {
      <span aria-hidden="true">‹</span>
    }
    <ng-content />
  `,
  styleUrl: './button.css',
  host: {
    '[class]': 'hostClass()',
    '[style.min-width.px]': 'grow() || null',
    '[attr.aria-disabled]': 'disabled() || null',
    // A plain `disabled` in a template also sets the HTML attribute, which would make the button unfocusable.
    '[attr.disabled]': 'null',
  },
})
export class Button {
  readonly kind = input('primary', { alias: 'vl-button', transform: kindOr<ButtonKind>('primary') });
  readonly block = input(false, { transform: booleanAttribute });
  readonly fit = input(false, { transform: booleanAttribute });
  readonly grow = input(null, { transform: growWidth });
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly disabledLook = input<'d1' | 'd2' | 'd3'>('d1');
  readonly h = input(40, { transform: numberOr(40) });
  readonly weight = input(500, { transform: numberOr(500) });
  readonly linked = input(false, { transform: booleanAttribute });

  protected readonly hostClass = computed(() => {
    const kind = this.kind();
    return [
      `vl-btn p-${kind}`,
      !BARE_KINDS.includes(kind) && 'vl-lit',
      this.block() && 'is-block',
      this.fit() && 'is-fit',
      this.grow() !== null && 'is-grow',
      this.disabled() && `is-disabled is-${this.disabledLook()}`,
      kind === 'link' && `h-${this.h()} w-${this.weight()}`,
      kind === 'connect' && this.linked() && 'is-linked',
    ]
      .filter(Boolean)
      .join(' ');
  });

  constructor() {
    swallowClicks(this.disabled);
  }
}
