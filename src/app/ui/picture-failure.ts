import {
  afterNextRender,
  Directive,
  ElementRef,
  inject,
  linkedSignal,
  output,
  type Signal,
} from '@angular/core';

/**
 * Tells when a picture can't be shown. One that came with the server's page may have failed before anybody
 * listened, so its state is read once after the first rendering too.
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

/** The mark of a picture that failed. Only another address clears it, so a failure is never tried again. */
export function failureOf(src: Signal<string | null | undefined>) {
  return linkedSignal({ source: src, computation: () => false });
}
