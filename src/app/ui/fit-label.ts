import { Component, computed, input } from '@angular/core';
import { compatibilityLabel, type CompatibilityLevel, compatibilityTone } from '../domain/requests/fit.ts';
import { joinParts } from '../domain/short-texts.ts';

/** How well an artist and a client's project match, in one coloured line. */
@Component({
  selector: 'vl-fit-label',
  template: '{{ text() }}',
  styles: `
    @layer vl-widget {
      :host {
        display: inline;
        flex: none;
        color: var(--vl-muted);
        font-size: var(--vl-size-fine);
        font-weight: 500;
        line-height: 1.4;
        text-wrap: balance;
      }
      :host([hidden]) {
        display: none;
      }
      :host(.v-result:not([hidden])) {
        display: block;
        font-size: var(--vl-size-label);
      }
      :host([data-tone='lime']) {
        color: var(--vl-lime);
      }
      :host([data-tone='cream']) {
        color: var(--vl-cream);
      }
    }
  `,
  host: {
    '[class]': '"v-" + variant()',
    '[attr.data-tone]': 'tone()',
    '[attr.hidden]': 'text() ? null : ""',
  },
})
export class FitLabel {
  readonly label = input<CompatibilityLevel | null>(null);
  readonly variant = input<'candidate' | 'result'>('candidate');
  readonly suffix = input<string | null>(null);

  protected readonly tone = computed(() => compatibilityTone(this.label()));
  protected readonly text = computed(() => {
    const level = compatibilityLabel(this.label());
    return level && joinParts(level, this.suffix());
  });
}
