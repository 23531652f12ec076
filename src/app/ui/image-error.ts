import {
  afterNextRender,
  Directive,
  ElementRef,
  inject,
  linkedSignal,
  output,
  type Signal,
  type WritableSignal,
} from '@angular/core';

/**
 * Emits when an image fails to load. A server-rendered image may already have failed before hydration, so its state is
 * also checked after the first render.
 */
@Directive({
  selector: 'img[vlImageError]',
  host: { '(error)': 'vlImageError.emit()' },
})
export class ImageError {
  readonly vlImageError = output();

  constructor() {
    const image = inject<ElementRef<HTMLImageElement>>(ElementRef).nativeElement;
    afterNextRender({
      read: () => {
        if (image.complete && image.naturalWidth === 0) this.vlImageError.emit();
      },
    });
  }
}

/** The URL of an image. Callers clear it when the image fails to load, and it stays empty until `src` changes. */
export function workingImageUrl(src: Signal<string | null | undefined>): WritableSignal<string | undefined> {
  return linkedSignal(() => src() || undefined);
}
