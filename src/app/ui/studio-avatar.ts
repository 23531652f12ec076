import { Component, computed, input } from '@angular/core';
import { PictureFailure, workingAddress } from './picture-failure.ts';
import { stockThumbUrl, studioPhotoKey, thumbOf } from './stock-pictures.ts';

@Component({
  selector: 'vl-studio-avatar',
  imports: [PictureFailure],
  template: `
    <img
      alt=""
      loading="lazy"
      decoding="async"
      [attr.src]="url()"
      [class.is-stock]="!working()"
      (vlPictureFailed)="working.set(undefined)"
    />
  `,
  styleUrls: ['./studio-avatar.css', './stock-tone.css'],
})
export class StudioAvatar {
  readonly name = input('');
  readonly src = input<string | null>();

  protected readonly working = workingAddress(this.src);
  protected readonly url = computed(
    () => thumbOf(this.working()) ?? stockThumbUrl(studioPhotoKey(this.name())),
  );
}
