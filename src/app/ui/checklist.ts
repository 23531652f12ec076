import { Component, computed, input } from '@angular/core';
import { translate } from '../domain/translate.ts';

export interface ChecklistItem {
  /** Only `false` counts as not met. */
  readonly ok?: boolean;
  readonly label?: string;
  readonly text: string;
}

export type ChecklistVariant = 'why' | 'why-stacked' | 'reasons' | 'bullets' | 'ticks';

/** A short list with a tick, a cross or a bullet before each item. */
@Component({
  selector: 'vl-checklist',
  template: `
    <ul>
      @for (item of items(); track $index) {
        <li [class.is-ko]="mark(item) === '✕'">
          <span class="mark" aria-hidden="true">{{ mark(item) }}</span>
          <span class="text">
            @if (spoken()) {
              <span class="visually-hidden">{{ item.ok === false ? koWord() : okWord() }}:&ngsp;</span>
            }
            @if (item.label) {
              <span class="label">{{ item.label }}</span>
              @if (variant() === 'why') {
                &ngsp;·&ngsp;
              }
            }
            <span class="point">{{ item.text }}</span>
          </span>
        </li>
      }
    </ul>
  `,
  styleUrl: './checklist.css',
  host: { '[class]': "'v-' + variant()" },
})
export class Checklist {
  readonly items = input<readonly ChecklistItem[]>([]);
  readonly variant = input<ChecklistVariant>('why');
  readonly okLabel = input<string>();
  readonly koLabel = input<string>();

  protected readonly okWord = computed(() => this.okLabel() ?? translate('Sì'));
  protected readonly koWord = computed(() => this.koLabel() ?? translate('No'));
  /** Whether screen readers get the mark as a word. */
  protected readonly spoken = computed(() => this.variant() === 'why' || this.variant() === 'reasons');

  protected mark(item: ChecklistItem): string {
    if (this.variant() === 'bullets') return '·';
    return item.ok === false && this.variant() !== 'ticks' ? '✕' : '✓';
  }
}
