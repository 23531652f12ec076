import { Component, input } from '@angular/core';
import type { BooksSummary } from '../domain/artists/artist-rows.ts';
import { BooksBadge } from './books-badge.ts';
import { Card } from './card.ts';

/** Whether an artist's books are open, with an explanation and the next availability. */
@Component({
  selector: 'vl-books-status',
  imports: [BooksBadge, Card],
  template: `
    @if (variant() === 'card') {
      <vl-card [tone]="books().status === 'OPEN' ? 'lime' : 'surface'">
        <div class="row">
          <vl-books-badge [status]="books().status" />
          @if (books().note; as note) {
            <span class="note">{{ note }}</span>
          }
        </div>
        @if (books().next; as next) {
          <div class="next">{{ next }}</div>
        }
      </vl-card>
    } @else {
      <vl-books-badge size="std" [status]="books().status" />
      @if (books().next; as next) {
        <span class="next">{{ next }}</span>
      }
    }
  `,
  styleUrl: './books-status.css',
  host: { '[class]': '"v-" + variant()' },
})
export class BooksStatusBlock {
  readonly books = input.required<BooksSummary>();
  readonly variant = input<'card' | 'inline'>('card');
}
