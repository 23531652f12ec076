import { NgTemplateOutlet } from '@angular/common';
import { Component, TemplateRef, booleanAttribute, contentChild, input, output } from '@angular/core';
import { PrivacyLink } from '../../core/links/privacy-link.ts';
import { Button } from '../../ui/button.ts';
import { Callout } from '../../ui/callout.ts';
import { Sheet, SheetTitle } from '../../ui/sheet.ts';

/** Id of the error message in a visitor sheet. Invalid fields refer to it. */
export const VISITOR_PROBLEM_ID = 'vl-visitor-problem';

/** Sheet with a form for visitors. The projected template contains the fields. */
@Component({
  selector: 'vl-visitor-sheet',
  imports: [Button, Callout, NgTemplateOutlet, PrivacyLink, Sheet, SheetTitle],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ heading() }}</vl-sheet-title>
      @if (done(); as text) {
        <p class="vl-p" role="status">{{ text }}</p>
      } @else {
        <p class="vl-p-help">{{ lead() }}</p>
        <form class="vl-fields" novalidate (submit)="submit($event)">
          <ng-container [ngTemplateOutlet]="fields()" />
          <vl-privacy-link />
          @if (problem(); as text) {
            <vl-callout alert [id]="problemId">{{ text }}</vl-callout>
          }
          <button type="submit" vl-button block [disabled]="busy()" [attr.aria-busy]="busy() || null">
            {{ action() }}
          </button>
        </form>
        @if (footnote(); as text) {
          <p class="vl-footnote">{{ text }}</p>
        }
      }
    </vl-sheet>
  `,
  styles: `
    form {
      margin-top: 16px;
    }
    .vl-footnote {
      margin-top: 14px;
    }
    [role='status'] {
      overflow-wrap: anywhere;
    }
  `,
})
export class VisitorSheet {
  readonly heading = input.required<string>();
  readonly lead = input.required<string>();
  readonly action = input.required<string>();
  readonly problem = input<string | null>(null);
  readonly busy = input(false, { transform: booleanAttribute });
  /** Confirmation that replaces the form once it has been sent. */
  readonly done = input<string | null>(null);
  readonly footnote = input<string>();

  readonly send = output();
  readonly closed = output();

  protected readonly problemId = VISITOR_PROBLEM_ID;
  protected readonly fields = contentChild.required(TemplateRef);

  protected submit(event: Event): void {
    event.preventDefault();
    this.send.emit();
  }
}
