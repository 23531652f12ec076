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
  selector: 'img[vlPictureFailed]',
  host: { '(error)': 'vlPictureFailed.emit()' },
})
export class PictureFailure {
  readonly vlPictureFailed = output();

  constructor() {
    const picture = inject<ElementRef<HTMLImageElement>>(ElementRef).nativeElement;
    afterNextRender({
      read: () => {
        if (picture.complete && picture.naturalWidth === 0) this.vlPictureFailed.emit();
      },
    });
  }
}

/** The URL of an image. Callers clear it when the image fails to load, and it stays empty until `src` changes. */
export function workingAddress(src: Signal<string | null | undefined>): WritableSignal<string | undefined> {
  return linkedSignal(() => src() || undefined);
}
