import { Component, DestroyRef, type OnInit, inject, input } from '@angular/core';
import { Spinner } from '../../ui/spinner.ts';
import { Tr } from '../../ui/tr.ts';
import { PullToRefreshController } from './pull-to-refresh.ts';

/** Adds pull-to-refresh to a scroll container, and shows how far the user has pulled. */
@Component({
  selector: 'vl-pull-indicator',
  imports: [Spinner, Tr],
  providers: [PullToRefreshController],
  template: `
    @if (view(); as view) {
      <div
        class="indicator"
        [attr.data-mode]="view.mode"
        [style.--vl-pull-y]="view.offset + 'px'"
        [style.--vl-pull-p]="view.progress"
      >
        <div class="disc"><vl-spinner /></div>
        @if (view.mode === 'refresh') {
          <span class="visually-hidden" role="status">{{ 'Aggiornamento' | tr }}</span>
        }
      </div>
    }
  `,
  styleUrl: './pull-indicator.css',
})
export class PullIndicator implements OnInit {
  readonly container = input.required<HTMLElement>();

  private readonly controller = inject(PullToRefreshController);
  private readonly destroyed = inject(DestroyRef);
  protected readonly view = this.controller.view;

  ngOnInit(): void {
    this.destroyed.onDestroy(this.controller.attach(this.container()));
  }
}
