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

/** The address of a picture, to be emptied when it fails. Only another address then takes its place. */
export function workingAddress(src: Signal<string | null | undefined>): WritableSignal<string | undefined> {
  return linkedSignal(() => src() || undefined);
}
