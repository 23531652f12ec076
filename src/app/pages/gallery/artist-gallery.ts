import { Component, signal } from '@angular/core';
import type { ArtistLine } from '../../domain/artists/artist-line.ts';
import type { ArtistRow, BooksSummary, LineupRow, PersonRow } from '../../domain/artists/artist-rows.ts';
import { slugify } from '../../domain/slug.ts';
import { ArtistLineWidget } from '../../ui/artist-line.ts';
import { ArtistPersonRow } from '../../ui/artist-person-row.ts';
import { ArtistRowWidget } from '../../ui/artist-row.ts';
import { BooksBadge } from '../../ui/books-badge.ts';
import { BooksStatusBlock } from '../../ui/books-status.ts';
import { Card } from '../../ui/card.ts';
import { DividedList } from '../../ui/divided-row.ts';
import { LineupRowWidget } from '../../ui/lineup-row.ts';
import {
  ARTIST,
  FOREIGN_ARTIST,
  FOREIGN_PLACE,
  FOURTH_ARTIST,
  FULL_NAME_ARTIST,
  OTHER_ARTIST,
  STUDIO,
  THIRD_ARTIST,
  VENUE,
} from './sample-names.ts';

type SampleRow = Omit<ArtistRow, 'slug' | 'photoUrl' | 'stylesLine'>;

@Component({
  selector: 'vl-artist-gallery',
  imports: [
    ArtistLineWidget,
    ArtistPersonRow,
    ArtistRowWidget,
    BooksBadge,
    BooksStatusBlock,
    Card,
    DividedList,
    LineupRowWidget,
  ],
  templateUrl: './artist-gallery.html',
  styleUrl: './widget-gallery.css',
})
export class ArtistGallery {
  /** Name of the last pressed row that isn't a link. */
  protected readonly picked = signal('');

  protected readonly books: BooksSummary[] = [
    { status: 'CLOSED', note: 'i books riaprono a dicembre', next: 'Guest spot a Bologna · 7–10 nov' },
    { status: 'OPEN', note: 'prenotazioni aperte fino a marzo', next: 'Primo slot · 12 nov' },
    { status: 'SOON', note: 'i books aprono il 1 dicembre', next: 'Books aperti dal 1 dic' },
  ];
  protected readonly inlineBooks: BooksSummary = { status: 'CLOSED', next: 'GUEST A BOLOGNA · 7–10 NOV' };

  protected readonly rows: ArtistRow[] = [
    sample({
      name: ARTIST,
      styles: 'Blackwork · Ornamentale',
      where: `Milano · ${STUDIO}`,
      claimed: true,
      books: 'CLOSED',
      next: 'Guest spot a Bologna · 7–10 nov',
      nextTone: 'violet',
    }),
    sample({
      name: OTHER_ARTIST,
      styles: 'Fineline · Minimal',
      where: `Milano · ${STUDIO}`,
      claimed: true,
      books: 'OPEN',
      next: 'Primo slot · 9 nov',
      nextTone: 'lime',
    }),
    sample({
      name: FULL_NAME_ARTIST,
      styles: 'Giapponese · Dotwork',
      where: `Milano · ${STUDIO}`,
      claimed: true,
      books: 'SOON',
      next: 'Books aperti dal 1 dic',
      nextTone: 'grey',
    }),
    sample({
      name: FOREIGN_ARTIST,
      styles: 'Realismo a colori',
      where: FOREIGN_PLACE,
      claimed: false,
      books: null,
      next: 'Profilo esterno ↗',
      nextTone: 'dim',
    }),
  ];

  protected readonly team: PersonRow[] = [
    member(ARTIST, 'Blackwork · Ornamentale', 'CLOSED'),
    member(FULL_NAME_ARTIST, 'Giapponese · Dotwork', 'SOON'),
    { ...member(THIRD_ARTIST, 'Realismo', 'OPEN'), sub: 'Milano · Realismo' },
  ];
  protected readonly unclaimed: PersonRow = {
    ...member(FOREIGN_ARTIST, 'Realismo a colori', null),
    sub: `${FOREIGN_PLACE} · Realismo a colori`,
    claimed: false,
  };

  protected readonly walkIn: ArtistLine = {
    name: THIRD_ARTIST,
    photoUrl: null,
    styles: '',
    sub: `${VENUE}, Bologna · 1,2 km`,
  };
  protected readonly flash: ArtistLine = { name: ARTIST, photoUrl: null, styles: 'Blackwork' };
  protected readonly wanted: ArtistLine = { ...this.flash, sub: 'Milano · vedi profilo' };

  protected readonly convention: LineupRow[] = [
    { key: 'a', name: ARTIST, meta: '2 SLOT' },
    { key: 'b', name: FULL_NAME_ARTIST, meta: 'PIENO', full: true },
  ];
  protected readonly suggested: LineupRow[] = [
    { key: 'c', name: THIRD_ARTIST, meta: 'Primo slot · 24 nov' },
    { key: 'd', name: `${FOURTH_ARTIST} Tattoo`, meta: 'Books aperti dal 1 dic' },
  ];
}

function sample(row: SampleRow): ArtistRow {
  return { ...row, slug: slugify(row.name), photoUrl: null, stylesLine: row.styles };
}

function member(name: string, styles: string, books: PersonRow['books']): PersonRow {
  return { key: slugify(name), name, photoUrl: null, styles, sub: styles, claimed: true, books };
}
