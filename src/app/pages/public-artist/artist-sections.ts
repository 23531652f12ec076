import { Component, booleanAttribute, computed, input, output, signal } from '@angular/core';
import type { PublicArtistProfile } from '../../../../contract/directory.ts';
import { ContactList } from '../../core/links/contact-list.ts';
import type { FlashAction } from '../../domain/artists/flash-status.ts';
import { photoText } from '../../domain/pictures/photo-text.ts';
import { translate } from '../../domain/translate.ts';
import { EmptyState } from '../../ui/empty-state.ts';
import { FlashCardWidget } from '../../ui/flash-card.ts';
import { PhotoGrid } from '../../ui/photo-grid.ts';
import { PhotoViewerSheet } from '../../ui/photo-viewer-sheet.ts';
import { SectionTitle } from '../../ui/section-title.ts';
import { Seg } from '../../ui/seg.ts';
import { Tr } from '../../ui/tr.ts';
import {
  artistContacts,
  portfolioEmptyText,
  portfolioTiles,
  publicFlashCards,
  tourRow,
} from './artist-view.ts';

/** Sections of an artist's page: work, flash designs, dates and contacts. */
@Component({
  selector: 'vl-artist-sections',
  imports: [ContactList, EmptyState, FlashCardWidget, PhotoGrid, PhotoViewerSheet, SectionTitle, Seg, Tr],
  templateUrl: './artist-sections.html',
  styles: `
    .head {
      display: flex;
      flex-wrap: wrap;
      gap: 8px;
      align-items: center;
      justify-content: space-between;
      margin-bottom: 12px;
    }
  `,
  host: { class: 'vl-sections' },
})
export class ArtistSections {
  readonly artist = input.required<PublicArtistProfile>();
  /** The visitor has an alert for the day on which the artist's books open. */
  readonly watching = input(false, { transform: booleanAttribute });
  /** An alert is being created. */
  readonly busy = input(false, { transform: booleanAttribute });
  readonly flashAction = output<{ readonly id: string; readonly action: FlashAction }>();

  protected readonly claimed = computed(() => {
    const artist = this.artist();
    return artist.claimed ? artist : null;
  });
  protected readonly healed = signal(false);
  protected readonly ages = computed(() => [
    { value: false, label: translate('Fresco') },
    { value: true, label: translate('Guarito') },
  ]);
  protected readonly tiles = computed(() => {
    const what = translate('Tatuaggio di {artist}', { artist: this.artist().displayName });
    return portfolioTiles(this.claimed()?.portfolio ?? [], this.healed()).map((photo) => ({
      src: photo.imageUrl,
      alt: photoText(what, photo),
    }));
  });
  protected readonly photoUrls = computed(() => this.tiles().map(({ src }) => src));
  /** Index of the photo being viewed. */
  protected readonly viewing = signal<number | null>(null);
  protected readonly tilesEmpty = computed(() => portfolioEmptyText(this.healed()));
  protected readonly flash = computed(() => {
    const artist = this.claimed();
    const terms = { requestable: artist?.flashRequestable ?? false, watching: this.watching() };
    return publicFlashCards(artist?.flashAvailable ?? [], terms);
  });
  protected readonly tour = computed(() => this.artist().tour.map((entry, index) => tourRow(entry, index)));
  protected readonly bio = computed(() => this.claimed()?.bio?.trim() ?? '');
  protected readonly contacts = computed(() => {
    const artist = this.claimed();
    return artist ? artistContacts(artist.socials, artist.publicEmail) : [];
  });
}
