import { Component, input, output } from '@angular/core';
import { Card } from '../../ui/card.ts';
import { Facts } from '../../ui/facts.ts';
import { Photo } from '../../ui/photo.ts';
import { PhotoFrame } from '../../ui/photo-frame.ts';
import { Tr } from '../../ui/tr.ts';
import type { ReferenceThumb, RequestQuote } from './request-details.ts';

/** Summary of the client's request. Projected content goes at the bottom of the card. */
@Component({
  selector: 'vl-request-brief',
  imports: [Card, Facts, Photo, PhotoFrame, Tr],
  template: `
    <vl-card>
      @if (thumbs().length) {
        <div class="thumbs">
          @for (thumb of thumbs(); track $index) {
            <button
              type="button"
              [attr.aria-label]="'Apri {what}' | tr: { what: thumb.alt }"
              (click)="openThumb.emit($index)"
            >
              <vl-photo-frame w="56"><vl-photo thumb fallback="none" [src]="thumb.url" /></vl-photo-frame>
            </button>
          }
        </div>
      }
      @if (name()) {
        <h2>{{ name() }}</h2>
      }
      @for (line of lines(); track $index) {
        @if (line) {
          <p class="spec"><vl-facts [line]="line" /></p>
        }
      }
      @for (quote of quotes(); track $index) {
        <div class="quote">
          @if (quote.label) {
            <p class="vl-overline-sm">{{ quote.label }}</p>
          }
          <p>{{ quote.text }}</p>
        </div>
      }
      @if (client()) {
        <p class="client">{{ client() }}</p>
      }
      <ng-content />
    </vl-card>
  `,
  styleUrls: ['./request-brief.css', '../../ui/project-name.css'],
})
export class RequestBrief {
  readonly thumbs = input<readonly ReferenceThumb[]>([]);
  readonly name = input('');
  readonly lines = input<readonly [string, string]>(['', '']);
  readonly quotes = input<readonly RequestQuote[]>([]);
  readonly client = input('');
  /** Index of the tapped photo. */
  readonly openThumb = output<number>();
}
