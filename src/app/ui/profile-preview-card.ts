import { Component, input } from '@angular/core';
import type { ProfilePreview } from '../domain/artists/profile-preview.ts';
import { BooksStatusBlock } from './books-status.ts';
import { Card } from './card.ts';
import { ImagePicker } from './image-picker.ts';
import { numberOr } from './input-values.ts';
import { Tr } from './tr.ts';

/** Preview of how a public page will look in a list, shown at the top of its editor. */
@Component({
  selector: 'vl-profile-preview-card',
  imports: [BooksStatusBlock, Card, ImagePicker, Tr],
  template: `
    <vl-card>
      <div class="cover">
        <vl-image-picker
          readonly
          eager
          position="50% 24%"
          [radius]="variant() === 'studio' ? 0 : 10"
          [value]="profile().coverUrl"
          [caption]="(variant() === 'studio' ? 'Foto dello studio' : 'Foto di copertina') | tr"
          [subLabel]="'nessuna foto' | tr"
        />
      </div>
      <div class="name" role="heading" [attr.aria-level]="level()">{{ profile().name }}</div>
      @for (line of profile().lines; track $index) {
        @if (line) {
          <div class="line">{{ line }}</div>
        }
      }
      @if (variant() === 'artist' && profile().books; as books) {
        <vl-books-status variant="inline" [books]="books" />
      }
    </vl-card>
  `,
  styleUrl: './profile-preview-card.css',
  host: { '[class]': '"v-" + variant()' },
})
export class ProfilePreviewCard {
  readonly profile = input.required<ProfilePreview>();
  readonly variant = input<'artist' | 'studio'>('artist');
  readonly level = input(2, { transform: numberOr(2) });
}
