import {
  Component,
  DestroyRef,
  type ElementRef,
  booleanAttribute,
  effect,
  inject,
  input,
  output,
  untracked,
  viewChild,
} from '@angular/core';
import type { Studio, StudioPhoto } from '../../../../../contract/studios.ts';
import { ACCEPTED_IMAGE_TYPES } from '../../../domain/image-files.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Failure } from '../../../ui/failure.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { ImagePicker } from '../../../ui/image-picker.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { Photo } from '../../../ui/photo.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { Spinner } from '../../../ui/spinner.ts';
import { TileAdd } from '../../../ui/tile-add.ts';
import { Tr } from '../../../ui/tr.ts';
import { UploadTile } from '../../../ui/upload-tile.ts';
import { StudioLoadError } from '../load-error.ts';
import { Gallery } from './gallery.ts';
import { ProfilePicture } from './profile-picture.ts';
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

/** The studio's cover, logo and photos. Each is saved as soon as it is chosen, also after the sheet was closed. */
@Component({
  selector: 'vl-studio-photos-sheet',
  imports: [
    Button,
    Callout,
    Failure,
    FieldLabel,
    ImagePicker,
    LoadingRow,
    Photo,
    Sheet,
    SheetContent,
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
  readonly open = input(false, { transform: booleanAttribute });
  readonly studio = input.required<Studio>();
  readonly changed = output();
  readonly closed = output();

  private readonly life = inject(DestroyRef);
  private readonly chooser = viewChild.required<ElementRef<HTMLInputElement>>('chooser');

  protected readonly secondTap = new SecondTap();
  protected readonly pictures = (['coverUrl', 'logoUrl'] as const).map((field) => ({
    field,
    texts: PICTURE_TEXTS[field],
    picture: new ProfilePicture({
      field,
      studioId: () => this.studio().id,
      changed: () => this.changed.emit(),
    }),
  }));
  protected readonly gallery = new Gallery({
    open: this.open,
    studioId: () => this.studio().id,
    changed: () => {
      if (!this.life.destroyed) this.changed.emit();
    },
  });
  protected readonly accept = ACCEPTED_IMAGE_TYPES;

  constructor() {
    effect(() => {
      const isOpening = this.open();
      untracked(() => {
        this.secondTap.disarm();
        if (!isOpening) return;
        this.gallery.forgive();
        for (const { picture } of this.pictures) picture.sending.forgive();
      });
    });
  }

  protected addPhotos(): void {
    const chooser = this.chooser().nativeElement;
    this.gallery.addFiles([...(chooser.files ?? [])]);
    // Otherwise the same file couldn't be chosen again.
    chooser.value = '';
  }

  protected askRemoveSingle({ field, picture }: (typeof this.pictures)[number]): void {
    this.secondTap.on(field, () => picture.remove());
  }

  protected askRemove(photo: StudioPhoto): void {
    this.secondTap.on(photo.id, () => this.gallery.remove(photo));
  }
}
