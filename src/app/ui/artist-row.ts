import { NgTemplateOutlet } from '@angular/common';
import { Component, input, output } from '@angular/core';
import { type Params, RouterLink } from '@angular/router';
import type { ArtistRow } from '../domain/artists/artist-rows.ts';
import { BooksBadge } from './books-badge.ts';
import { DividedRow } from './divided-row.ts';
import { Photo } from './photo.ts';
import { PhotoFrame } from './photo-frame.ts';

/** An artist in the directory. */
@Component({
  selector: 'vl-artist-row',
  imports: [BooksBadge, DividedRow, NgTemplateOutlet, Photo, PhotoFrame, RouterLink],
  templateUrl: './artist-row.html',
  styleUrl: './artist-row.css',
})
export class ArtistRowWidget {
  readonly artist = input.required<ArtistRow>();
  readonly link = input<string | readonly unknown[] | null>(null);
  readonly queryParams = input<Params | null>(null);
  readonly open = output();
}
