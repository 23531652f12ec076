import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, input, output } from '@angular/core';
import { type Params, RouterLink } from '@angular/router';
import type { ArtistLine } from '../domain/artists/artist-line.ts';
import { Avatar } from './avatar.ts';
import { Chevron } from './chevron.ts';

export type ArtistLineVariant = 'walkin' | 'flash' | 'wanted';

const AVATARS: Readonly<Record<ArtistLineVariant, { readonly size: number; readonly radius: number }>> = {
  walkin: { size: 46, radius: 10 },
  flash: { size: 22, radius: 999 },
  wanted: { size: 34, radius: 999 },
};

/** An artist's photo and name in one line, for the card of a flash design or another item. */
@Component({
  selector: 'vl-artist-line',
  imports: [Avatar, Chevron, NgTemplateOutlet, RouterLink],
  template: `
    @if (link(); as target) {
      <a class="line vl-touch" [routerLink]="target" [queryParams]="queryParams()">
        <ng-container [ngTemplateOutlet]="content" />
      </a>
    } @else {
      <button type="button" class="line vl-touch" (click)="open.emit()">
        <ng-container [ngTemplateOutlet]="content" />
      </button>
    }
    <ng-template #content>
      <vl-avatar
        [name]="artist().name"
        [styles]="artist().styles"
        [src]="artist().photoUrl"
        [size]="avatar().size"
        [radius]="avatar().radius"
      />
      <span class="text">
        <span class="name">{{ artist().name }}</span>
        @if (variant() !== 'flash' && artist().sub) {
          <span class="sub">{{ artist().sub }}</span>
        }
      </span>
      <vl-chevron [size]="variant() === 'flash' ? 13 : 15" />
    </ng-template>
  `,
  styleUrl: './artist-line.css',
  host: { '[class]': '"v-" + variant()' },
})
export class ArtistLineWidget {
  readonly artist = input.required<ArtistLine>();
  readonly variant = input<ArtistLineVariant>('walkin');
  readonly link = input<string | readonly unknown[] | null>(null);
  readonly queryParams = input<Params | null>(null);
  readonly open = output();

  protected readonly avatar = computed(() => AVATARS[this.variant()]);
}
