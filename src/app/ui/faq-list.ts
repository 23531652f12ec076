import { Component, input, model } from '@angular/core';

export interface FaqItem {
  readonly id: string | number;
  readonly q: string;
  readonly a: string;
}

/** Only one answer is open at a time. */
@Component({
  selector: 'vl-faq-list',
  template: `
    <ul>
      @for (item of items(); track item.id) {
        @let questionId = idPrefix() + '-q-' + item.id;
        @let answerId = idPrefix() + '-a-' + item.id;
        <li>
          <h3>
            <button
              type="button"
              class="vl-row"
              [id]="questionId"
              [attr.aria-expanded]="item.id === open()"
              [attr.aria-controls]="answerId"
              (click)="open.set(item.id === open() ? null : item.id)"
            >
              {{ item.q }}
              <span class="plus" aria-hidden="true">+</span>
            </button>
          </h3>
          <p role="region" [id]="answerId" [attr.aria-labelledby]="questionId" [hidden]="item.id !== open()">
            {{ item.a }}
          </p>
        </li>
      }
    </ul>
  `,
  styleUrl: './faq-list.css',
})
export class FaqList {
  readonly items = input.required<readonly FaqItem[]>();
  /** Prefix of the element ids. */
  readonly idPrefix = input('faq');
  /** Id of the question whose answer is open. */
  readonly open = model<FaqItem['id'] | null>(null);
}
