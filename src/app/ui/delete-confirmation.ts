import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { Button } from './button.ts';

/**
 * Button at the end of a sheet that deletes the sheet's record. First explains what else will be deleted, and asks for
 * confirmation.
 */
@Component({
  selector: 'vl-delete-confirmation',
  imports: [Button],
  template: `
    @if (isAsking()) {
      <p role="status">{{ note() }}</p>
      <ng-content />
      <button
        type="button"
        vl-button="danger-outline"
        block
        [disabled]="busy() || removing()"
        [attr.aria-busy]="removing() || null"
        (click)="confirmed.emit()"
      >
        {{ yes() }}
      </button>
      <button #way type="button" vl-button="text" block (click)="ask(false)">{{ no() }}</button>
    } @else {
      <button #way type="button" vl-button="text" block [disabled]="busy()" (click)="ask(true)">
        {{ label() }}
      </button>
    }
  `,
  styles: `
    @layer vl-ui {
      :host {
        display: grid;
        gap: 10px;
        margin-bottom: -10px;
      }
      :host:has(p) {
        padding-top: 16px;
        border-top: 1px solid var(--vl-line);
      }
      p {
        color: var(--vl-cream-soft);
        font-size: var(--vl-size-help);
        line-height: 1.5;
      }
    }
  `,
})
export class DeleteConfirmation {
  readonly label = input.required<string>();
  readonly note = input.required<string>();
  readonly yes = input.required<string>();
  readonly no = input.required<string>();
  /** Another request is in progress. */
  readonly busy = input(false);
  readonly removing = input(false);
  readonly confirmed = output();

  private readonly injector = inject(Injector);
  private readonly way = viewChild.required('way', { read: ElementRef<HTMLElement> });
  protected readonly isAsking = signal(false);

  /** Keeps the focus here, which also scrolls the whole question into view. */
  protected ask(isAsking: boolean): void {
    this.isAsking.set(isAsking);
    afterNextRender(() => this.way().nativeElement.focus(), { injector: this.injector });
  }
}
