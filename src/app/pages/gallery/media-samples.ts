import { Component } from '@angular/core';
import { WEB_ORIGIN } from '../../core/device/platform.ts';
import { Avatar } from '../../ui/avatar.ts';
import { BadgeLabel, StateBadge } from '../../ui/badge.ts';
import { ImagePicker } from '../../ui/image-picker.ts';
import { Logo } from '../../ui/logo.ts';
import { MapPreview } from '../../ui/map-preview.ts';
import { Photo } from '../../ui/photo.ts';
import { PhotoFrame } from '../../ui/photo-frame.ts';
import { PhotoGrid, type PhotoGridItem } from '../../ui/photo-grid.ts';
import { Qr } from '../../ui/qr.ts';
import { StarPhoto } from '../../ui/star-photo.ts';
import { fallbackPhotoUrl } from '../../ui/stock-pictures.ts';
import { StudioAvatar } from '../../ui/studio-avatar.ts';
import { TileAdd } from '../../ui/tile-add.ts';
import { ARTIST, CONVENTION, OTHER_STUDIO, STUDIO } from './sample-names.ts';

/** Samples of badges, images and their placeholders. */
@Component({
  selector: 'ui-media-samples',
  imports: [
    Avatar,
    BadgeLabel,
    ImagePicker,
    Logo,
    MapPreview,
    Photo,
    PhotoFrame,
    PhotoGrid,
    Qr,
    StarPhoto,
    StateBadge,
    StudioAvatar,
    TileAdd,
  ],
  templateUrl: './media-samples.html',
  styleUrl: './gallery.css',
})
export class MediaSamples {
  protected readonly artist = ARTIST;
  protected readonly studio = STUDIO;
  protected readonly otherStudio = OTHER_STUDIO;
  protected readonly convention = CONVENTION;
  protected readonly states = [
    'PROPOSTA',
    'PRENOTATO',
    'INFO RICHIESTE',
    'DISDETTA',
    'ANNULLATA',
    'BOZZA',
    'IN ATTESA',
    'DECLINATA',
  ];
  protected readonly realPhoto = fallbackPhotoUrl(STUDIO, 'Colore');
  protected readonly portfolio: PhotoGridItem[] = Array.from({ length: 6 }, (_, index) => ({
    src: null,
    seed: `${ARTIST}-${index}`,
  }));
  protected readonly pageUrl = `${WEB_ORIGIN}/artisti/selva-nera`;
}
