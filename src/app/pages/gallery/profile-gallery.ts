import { Component } from '@angular/core';
import type { ProfilePreview } from '../../domain/artists/profile-preview.ts';
import { ProfilePreviewCard } from '../../ui/profile-preview-card.ts';
import { stockImageUrl } from '../../ui/stock-pictures.ts';
import { ARTIST, OTHER_ARTIST, STUDIO } from './sample-names.ts';

@Component({
  selector: 'vl-profile-gallery',
  imports: [ProfilePreviewCard],
  template: `
    <h2>Widget · profilo</h2>

    <h3>vl-profile-preview-card artist (a-profilo)</h3>
    <div class="column">
      <vl-profile-preview-card level="4" [profile]="artist" />
      <vl-profile-preview-card level="4" [profile]="artistWithCover" />
    </div>

    <h3>vl-profile-preview-card studio (s-profilo)</h3>
    <div class="column">
      <vl-profile-preview-card level="4" variant="studio" [profile]="studio" />
      <vl-profile-preview-card level="4" variant="studio" [profile]="studioWithCover" />
    </div>
  `,
  styleUrl: './widget-gallery.css',
})
export class ProfileGallery {
  protected readonly artist: ProfilePreview = {
    name: ARTIST,
    coverUrl: null,
    lines: ['Blackwork · Ornamentale · Dotwork', `Milano · ${STUDIO}`],
    books: { status: 'CLOSED', next: 'GUEST A BOLOGNA · 7–10 NOV' },
  };
  protected readonly artistWithCover: ProfilePreview = {
    name: OTHER_ARTIST,
    coverUrl: stockImageUrl('eye-rose-bw'),
    lines: ['Fineline · Minimal', `Milano · ${STUDIO}`],
    books: { status: 'OPEN', next: 'PRIMO SLOT · 9 NOV' },
  };
  protected readonly studio: ProfilePreview = {
    name: STUDIO,
    coverUrl: null,
    lines: ['Via delle Fonderie 12, Milano · 4 artisti'],
  };
  protected readonly studioWithCover: ProfilePreview = {
    ...this.studio,
    coverUrl: stockImageUrl('studio-vetrina'),
  };
}
