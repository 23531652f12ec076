import { Component, ElementRef, afterNextRender, booleanAttribute, inject, input } from '@angular/core';
import { Tr } from './tr.ts';

export type CalloutTone = 'danger' | 'warn' | 'info' | 'tip';

/** An error, a warning, a notice or a tip, with an optional action. */
@Component({
  selector: 'vl-callout',
  imports: [Tr],
  template: `
    <div class="main">
      @if (tone() === 'tip') {
        <div class="kicker">{{ kicker() || ('SUGGERIMENTO' | tr) }}</div>
      }
      @if (heading(); as text) {
        <div class="heading">{{ text }}</div>
      }
      <div class="body"><ng-content /></div>
    </div>
    <div class="action"><ng-content select="[callout-action]" /></div>
  `,
  styleUrl: './callout.css',
  host: {
    '[class]': "'t-' + tone()",
    '[class.is-bar]': "layout() === 'bar' || tone() === 'info'",
    '[attr.role]': "alert() ? 'alert' : null",
  },
})
export class Callout {
  readonly tone = input<CalloutTone>('danger');
  readonly layout = input<'block' | 'bar'>('block');
  readonly heading = input<string>();
  readonly kicker = input<string>();
  readonly alert = input(false, { transform: booleanAttribute });

  constructor() {
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // In a sheet, the sticky button at the bottom may cover the alert.
    afterNextRender(() => {
      if (this.alert() && host.closest('dialog')) host.scrollIntoView({ block: 'nearest' });
    });
  }
}
