import {
  booleanAttribute,
  Component,
  computed,
  type ElementRef,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { translate } from '../domain/translate.ts';
import { numberOr } from './input-values.ts';
import { Photo } from './photo.ts';
import { Spinner } from './spinner.ts';
import { Tr } from './tr.ts';

/**
 * Lets the user select, replace and remove an image. Only emits the selected file: the parent uploads it, sets `busy`
 * in the meantime, and `value` once the image is stored.
 */
@Component({
  selector: 'vl-image-picker',
  imports: [Photo, Spinner, Tr],
  templateUrl: './image-picker.html',
  styleUrl: './image-picker.css',
  host: {
    '[class.is-circle]': 'circle()',
    '[style.border-radius.px]': 'circle() ? null : radius()',
  },
})
export class ImagePicker {
  readonly shape = input<'rounded' | 'circle'>('rounded');
  readonly radius = input(10, { transform: numberOr(10) });
  readonly caption = input('');
  /** Distinguishes several pickers with the same caption for screen reader users. */
  readonly place = input<number>();
  readonly value = input<string | null>();
  readonly accept = input('image/*');
  readonly busy = input(false, { transform: booleanAttribute });
  readonly readonly = input(false, { transform: booleanAttribute });
  readonly subLabel = input<string>();
  readonly hint = input(true, { transform: booleanAttribute });
  readonly eager = input(false, { transform: booleanAttribute });
  /** CSS `object-position`, for the part of the image that must stay visible when it is cropped. */
  readonly position = input<string>();
  readonly replaceLabel = input<string>();
  readonly removeLabel = input<string>();
  readonly busyLabel = input<string>();

  readonly picked = output<File>();
  readonly removed = output();

  private readonly chooser = viewChild.required<ElementRef<HTMLInputElement>>('chooser');

  protected readonly circle = computed(() => this.shape() === 'circle');
  protected readonly showsHint = computed(() => this.hint() && !this.readonly() && !this.circle());
  private readonly name = computed(() => this.placed(this.caption()));
  protected readonly emptyName = computed(
    () => `${this.name()}, ${this.subLabel() ?? translate('oppure scegli un file')}`,
  );
  protected readonly replaceName = computed(
    () => `${this.replaceLabel() ?? translate('Cambia foto')}, ${this.name()}`,
  );
  protected readonly removeName = computed(() => {
    const label = this.removeLabel();
    return label ? this.placed(label) : `${translate('Rimuovi')}, ${this.name()}`;
  });

  /** The value when the last file was selected. */
  private readonly before = signal<{ readonly value: string | null | undefined } | null>(null);
  protected readonly news = computed(() => {
    if (this.busy()) return this.busyLabel() ?? translate('Caricamento');
    const before = this.before();
    return before && this.value() && this.value() !== before.value ? translate('Foto caricata') : '';
  });

  open(): void {
    if (!this.readonly()) this.chooser().nativeElement.click();
  }

  protected onFile(): void {
    const chooser = this.chooser().nativeElement;
    const file = chooser.files?.[0];
    if (file) {
      this.before.set({ value: this.value() });
      this.picked.emit(file);
    }
    // otherwise, selecting the same file again wouldn't fire an event
    chooser.value = '';
  }

  private placed(name: string): string {
    return this.place() ? `${name} ${this.place()}` : name;
  }
}
