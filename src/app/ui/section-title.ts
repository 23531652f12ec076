import { NgTemplateOutlet } from '@angular/common';
import { Component, booleanAttribute, computed, input } from '@angular/core';

/** A heading with the small brand mark before it. */
@Component({
  selector: 'vl-section-title',
  imports: [NgTemplateOutlet],
  template: `
    <img src="/brand/vellora-mark-skull.png" width="120" height="137" alt="" decoding="async" />
    @switch (element()) {
      @case ('h2') {
        <h2 [attr.id]="headingId() || null"><ng-container [ngTemplateOutlet]="label" /></h2>
      }
      @case ('h3') {
        <h3 [attr.id]="headingId() || null"><ng-container [ngTemplateOutlet]="label" /></h3>
      }
      @case ('h4') {
        <h4 [attr.id]="headingId() || null"><ng-container [ngTemplateOutlet]="label" /></h4>
      }
      @case ('div') {
        <div [attr.id]="headingId() || null"><ng-container [ngTemplateOutlet]="label" /></div>
      }
    }
    <ng-template #label><ng-content /></ng-template>
  `,
  styleUrl: './section-title.css',
  host: { '[class]': "'s-' + size()" },
})
export class SectionTitle {
  readonly size = input<'md' | 'sm' | 'hero'>('md');
  readonly level = input<string>('h2');
  readonly eyebrow = input(false, { transform: booleanAttribute });
  readonly headingId = input<string>();

  protected readonly element = computed(() => {
    if (this.size() === 'hero') return null;
    return !this.eyebrow() && ['h2', 'h3', 'h4'].includes(this.level()) ? this.level() : 'div';
  });
}
