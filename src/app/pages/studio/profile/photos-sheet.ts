import { Component, type ElementRef, input, output, viewChild } from '@angular/core';
import type { Studio, StudioPhoto } from '../../../../../contract/studios.ts';
import { ACCEPTED_IMAGE_TYPES } from '../../../domain/pictures/image-files.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { ImagePicker } from '../../../ui/image-picker.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Photo } from '../../../ui/photo.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Spinner } from '../../../ui/spinner.ts';
import { TileAdd } from '../../../ui/tile-add.ts';
import { Tr } from '../../../ui/tr.ts';
import { UploadTile } from '../../../ui/upload-tile.ts';
import { StudioLoadError } from '../load-error.ts';
import type { Gallery } from './gallery.ts';
import { SecondTap } from './second-tap.ts';

const PICTURE_TEXTS = {
  coverUrl: {
    title: msg('Copertina'),
    caption: msg('Foto di copertina'),
    replace: msg('Cambia la copertina'),
    busy: msg('Salvo la copertina'),
    remove: msg('Togli la copertina'),
    removeNow: msg('Tocca di nuovo per togliere la copertina'),
    armed: msg('Tocca di nuovo ✕ per togliere la copertina.'),
  },
  logoUrl: {
    title: msg('Logo'),
    caption: msg('Logo'),
    replace: msg('Cambia il logo'),
    busy: msg('Salvo il logo'),
    remove: msg('Togli il logo'),
    removeNow: msg('Tocca di nuovo per togliere il logo'),
    armed: msg('Tocca di nuovo ✕ per togliere il logo.'),
  },
} as const;

/**
 * Sheet for changing the studio's cover, logo and photos. Each is saved as soon as it is selected, even if the
 * sheet is closed.
 */
@Component({
  selector: 'vl-studio-photos-sheet',
  imports: [
    Button,
    Callout,
    ErrorState,
    FieldLabel,
    ImagePicker,
    LoadingRow,
    Photo,
    Sheet,
    SheetTitle,
    Spinner,
    StudioLoadError,
    TileAdd,
    Tr,
    UploadTile,
  ],
  templateUrl: './photos-sheet.html',
  styleUrl: './photos-sheet.css',
})
export class StudioPhotosSheet {
  readonly studio = input.required<Studio>();
  readonly gallery = input.required<Gallery>();
  readonly closed = output();

  private readonly chooser = viewChild.required<ElementRef<HTMLInputElement>>('chooser');

  protected readonly secondTap = new SecondTap();
  protected readonly pictures = (['coverUrl', 'logoUrl'] as const).map((field) => ({
    field,
    texts: PICTURE_TEXTS[field],
  }));
  protected readonly accept = ACCEPTED_IMAGE_TYPES;

  protected addPhotos(): void {
    const chooser = this.chooser().nativeElement;
    this.gallery().addFiles([...(chooser.files ?? [])]);
    // Clear the input, so that the user can choose the same file again.
    chooser.value = '';
  }

  protected askRemoveSingle(field: keyof typeof PICTURE_TEXTS): void {
    this.secondTap.on(field, () => this.gallery().pictures[field].remove());
  }

  protected askRemove(photo: StudioPhoto): void {
    this.secondTap.on(photo.id, () => this.gallery().remove(photo));
  }
}
