import { Component, booleanAttribute, computed, input, numberAttribute } from '@angular/core';

const PICTURES = {
  vertical: { src: '/brand/vl-vertical.webp', width: 630, height: 685 },
  horizontal: { src: '/brand/vl-horizontal.webp', width: 800, height: 206 },
  skull: { src: '/brand/vellora-mark-skull.png', width: 120, height: 137 },
} as const;

@Component({
  selector: 'vl-logo',
  template: `
    <img
      decoding="async"
      [attr.loading]="priority() ? 'eager' : 'lazy'"
      [attr.fetchpriority]="priority() ? 'high' : null"
      [attr.width]="picture().width"
      [attr.height]="picture().height"
      [alt]="variant() === 'skull' ? '' : alt()"
      [src]="picture().src"
    />
  `,
  styles: `
    @layer vl-ui {
      :host {
        display: block;
      }
      img {
        width: 100%;
        height: auto;
      }
    }
  `,
  host: { '[style.width.px]': 'width()' },
})
export class Logo {
  readonly variant = input<keyof typeof PICTURES>('vertical');
  /** Width in pixels. By default, the logo fills its container. */
  readonly width = input(null, { transform: (value: unknown) => numberAttribute(value, 0) || null });
  readonly alt = input('Vellora');
  readonly priority = input(false, { transform: booleanAttribute });

  protected readonly picture = computed(() => PICTURES[this.variant()]);
}
