import { NgTemplateOutlet } from '@angular/common';
import { booleanAttribute, Component, computed, input, model } from '@angular/core';
import { type FitReason, type FitVerdict, splitTopReasons } from '../domain/requests/fit.ts';
import { Button } from './button.ts';
import { Checklist } from './checklist.ts';
import { numberOr } from './input-values.ts';
import { Tr } from './tr.ts';
import { uniqueId } from './unique-id.ts';

export type FitReasonsVariant = 'why' | 'why-stacked' | 'ticks' | 'reasons';

/**
 * Reasons for a good or weak match. With `ticks`, as on an artist's request, it shows the verdict and the main reasons
 * first, and the others on demand.
 */
@Component({
  selector: 'vl-fit-reasons',
  imports: [Button, Checklist, NgTemplateOutlet, Tr],
  template: `
    @if (variant() === 'ticks') {
      @if (verdict(); as level) {
        <div class="verdict" [attr.data-tone]="level.tone">{{ level.text }}</div>
      }
      @let shown = reasons();
      @if (shown.top.length) {
        <ul>
          <ng-container [ngTemplateOutlet]="lines" [ngTemplateOutletContext]="{ $implicit: shown.top }" />
        </ul>
      }
      @if (shown.rest.length) {
        @if (expanded()) {
          <ul class="rest" [id]="restId">
            <ng-container [ngTemplateOutlet]="lines" [ngTemplateOutletContext]="{ $implicit: shown.rest }" />
          </ul>
        }
        <button
          type="button"
          vl-button="link"
          h="40"
          [attr.aria-expanded]="expanded()"
          [attr.aria-controls]="expanded() ? restId : null"
          (click)="expanded.set(!expanded())"
        >
          {{ expanded() ? (lessLabel() ?? ('Mostra meno' | tr)) : (moreLabel() ?? ('Vedi perché' | tr)) }}
        </button>
      }
    } @else {
      <vl-checklist [items]="items()" [variant]="variant()" [okLabel]="okLabel()" [koLabel]="koLabel()" />
    }
    <ng-template #lines let-reasons>
      @for (reason of reasons; track $index) {
        <li [class.is-ko]="!reason.ok">
          <span class="mark" aria-hidden="true">{{ reason.ok ? '✓' : '✕' }}</span>
          <span>
            <span class="visually-hidden">
              {{ reason.ok ? (okLabel() ?? ('Sì' | tr)) : (koLabel() ?? ('No' | tr)) }}:&ngsp;
            </span>
            {{ reason.text }}
          </span>
        </li>
      }
    </ng-template>
  `,
  styleUrl: './fit-reasons.css',
  host: {
    '[class]': '"v-" + variant()',
    '[class.is-divided]': 'variant() === "reasons" && divided()',
  },
})
export class FitReasons {
  readonly items = input<readonly FitReason[]>([]);
  readonly variant = input<FitReasonsVariant>('why');
  readonly verdict = input<FitVerdict | null>(null);
  readonly top = input(3, { transform: numberOr(3) });
  readonly expanded = model(false);
  readonly divided = input(true, { transform: booleanAttribute });
  readonly moreLabel = input<string>();
  readonly lessLabel = input<string>();
  readonly okLabel = input<string>();
  readonly koLabel = input<string>();

  protected readonly restId = uniqueId('fit-rest');
  protected readonly reasons = computed(() => splitTopReasons(this.items(), this.top()));
}
