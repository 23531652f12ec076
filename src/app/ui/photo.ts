import { booleanAttribute, Component, computed, input } from '@angular/core';
import { imageSrcset, imageThumb } from '../domain/pictures/image-sizes.ts';
import { ImageError, workingImageUrl } from './image-error.ts';
import {
  bannerPhotoKey,
  fallbackPhotoKey,
  roseKey,
  type RoseKey,
  stockFocus,
  stockImageUrl,
  type StockKey,
  stockKeyOf,
  stockSrcset,
  stockThumbUrl,
  studioPhotoKey,
  type StyleText,
} from './stock-pictures.ts';

/** With `style`, the seed is the slug of a style. Shows a rose tattooed in that style, if there is such an image. */
export type PhotoFallback = 'photo' | 'banner' | 'studio' | 'style' | 'none';

/** An image that fills its box. A stock drawing replaces it if it is missing or fails to load. */
@Component({
  selector: 'vl-photo',
  imports: [ImageError],
  template: `
    @if (url(); as address) {
      <img
        decoding="async"
        [attr.loading]="eager() ? null : 'lazy'"
        [attr.fetchpriority]="eager() ? 'high' : null"
        [attr.sizes]="srcset() ? sizes() : null"
        [attr.srcset]="srcset()"
        [attr.src]="address"
        [attr.alt]="alt()"
        [class.is-stock]="isStandIn()"
        [class.is-dim]="dim()"
        [style.object-position]="focus()"
        (vlImageError)="working.set(undefined)"
      />
    }
  `,
  styleUrls: ['./photo.css', './stock-tone.css'],
})
export class Photo {
  readonly src = input<string | null>();
  readonly fallbackSeed = input<string | null>();
  readonly fallback = input<PhotoFallback>('photo');
  readonly styles = input<StyleText>('');
  readonly alt = input('');
  readonly dim = input(false, { transform: booleanAttribute });
  readonly sizes = input('(min-width: 600px) 240px, 50vw');
  /** Loads the smallest file, for small tiles. */
  readonly thumb = input(false, { transform: booleanAttribute });
  /** CSS `object-position`, for the part of the image that must stay visible when it is cropped. */
  readonly position = input<string>();
  readonly eager = input(false, { transform: booleanAttribute });

  protected readonly working = workingImageUrl(this.src);
  protected readonly key = computed(() => (this.working() ? stockKeyOf(this.working()) : this.fallbackKey()));
  protected readonly url = computed(() => {
    const key = this.key();
    if (!key) return this.thumb() ? imageThumb(this.working()) : this.working();
    return this.thumb() ? stockThumbUrl(key) : stockImageUrl(key);
  });
  protected readonly srcset = computed(() => {
    const key = this.key();
    if (this.thumb()) return null;
    return key ? stockSrcset(key) : imageSrcset(this.working());
  });

  protected readonly focus = computed(() => this.position() ?? stockFocus(this.key()));
  protected readonly isStandIn = computed(() => !this.working() && this.fallback() !== 'style');

  private fallbackKey(): StockKey | RoseKey | undefined {
    const seed = this.fallbackSeed();
    switch (this.fallback()) {
      case 'none':
        return undefined;
      case 'banner':
        return bannerPhotoKey(seed);
      case 'studio':
        return studioPhotoKey(seed);
      case 'style':
        return roseKey(seed) ?? fallbackPhotoKey(seed, this.styles());
      default:
        return fallbackPhotoKey(seed, this.styles());
    }
  }
}
