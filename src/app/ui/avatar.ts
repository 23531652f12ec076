import { booleanAttribute, Component, computed, input } from '@angular/core';
import { ImageError, workingImageUrl } from './image-error.ts';
import { AVATAR_PAIRS, avatarPairIndex, initials, initialsFontSize } from './initials.ts';
import { numberOr, optionalNumber } from './input-values.ts';
import {
  fallbackPhotoKey,
  stockThumbUrl,
  studioPhotoKey,
  thumbOf,
  type StyleText,
} from './stock-pictures.ts';

/** Small round image of a person or a studio: the photo, a stock drawing or the initials. */
@Component({
  selector: 'vl-avatar',
  imports: [ImageError],
  template: `
    @if (mode() === 'initials') {
      <span
        [attr.aria-hidden]="alt() ? null : 'true'"
        [attr.role]="alt() ? 'img' : null"
        [attr.aria-label]="alt() || null"
        >{{ letters() }}</span
      >
    } @else {
      <img
        loading="lazy"
        decoding="async"
        [attr.src]="url()"
        [attr.alt]="alt()"
        [class.is-stock]="!working()"
        (vlImageError)="working.set(undefined)"
      />
    }
  `,
  styleUrls: ['./avatar.css', './stock-tone.css'],
  host: {
    '[style.width.px]': 'size()',
    '[style.height.px]': 'size()',
    '[style.border-radius.px]': 'radius()',
    '[style.background]': 'colours()?.[0]',
    '[style.color]': 'colours()?.[1]',
    '[style.font-size.px]': 'letterSize()',
  },
})
export class Avatar {
  readonly name = input('');
  readonly styles = input<StyleText>('');
  readonly src = input<string | null>();
  readonly size = input(36, { transform: numberOr(36) });
  readonly radius = input(999, { transform: numberOr(999) });
  readonly mode = input<'photo' | 'initials'>('photo');
  /** Index of the initials' colours in `AVATAR_PAIRS`. By default, it depends on the name. */
  readonly pair = input<number | string | null>();
  readonly fontSize = input(undefined, { transform: optionalNumber });
  readonly studio = input(false, { transform: booleanAttribute });
  readonly alt = input('');

  protected readonly working = workingImageUrl(this.src);
  protected readonly url = computed(
    () =>
      thumbOf(this.working()) ??
      stockThumbUrl(
        this.studio() ? studioPhotoKey(this.name()) : fallbackPhotoKey(this.name(), this.styles()),
      ),
  );

  protected readonly letters = computed(() => initials(this.name()));
  protected readonly colours = computed(() => {
    if (this.mode() !== 'initials') return undefined;
    const pair = this.pair() ?? '';
    const index = pair === '' ? avatarPairIndex(this.name()) : Math.trunc(numberOr(0)(pair));
    return AVATAR_PAIRS.at(index % AVATAR_PAIRS.length);
  });
  protected readonly letterSize = computed(() =>
    this.mode() === 'initials' ? (this.fontSize() ?? initialsFontSize(this.size())) : undefined,
  );
}
