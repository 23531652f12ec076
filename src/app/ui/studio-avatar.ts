import { Component, computed, input } from '@angular/core';
import { ImageError, workingImageUrl } from './image-error.ts';
import { stockThumbUrl, studioPhotoKey, thumbOf } from './stock-pictures.ts';

@Component({
  selector: 'vl-studio-avatar',
  imports: [ImageError],
  template: `
    <img
      alt=""
      loading="lazy"
      decoding="async"
      [attr.src]="url()"
      [class.is-stock]="!working()"
      (vlImageError)="working.set(undefined)"
    />
  `,
  styleUrls: ['./studio-avatar.css', './stock-tone.css'],
})
export class StudioAvatar {
  readonly name = input('');
  readonly src = input<string | null>();

  protected readonly working = workingImageUrl(this.src);
  protected readonly url = computed(
    () => thumbOf(this.working()) ?? stockThumbUrl(studioPhotoKey(this.name())),
  );
}
