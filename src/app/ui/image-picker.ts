import {
  afterNextRender,
  booleanAttribute,
  Component,
  computed,
  effect,
  ElementRef,
  inject,
  Injector,
  input,
  output,
  viewChild,
} from '@angular/core';
import { translate } from '../domain/translate.ts';
import { numberOr } from './input-values.ts';
import { Photo } from './photo.ts';
import { Spinner } from './spinner.ts';
import { Tr } from './tr.ts';

/**
 * Where a picture is chosen, replaced and removed. It hands the chosen file on and changes nothing itself: the
 * page uploads it, sets `busy` meanwhile and `value` when it is stored.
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
  readonly value = input<string | null>();
  readonly accept = input('image/*');
  readonly busy = input(false, { transform: booleanAttribute });
  readonly readonly = input(false, { transform: booleanAttribute });
  readonly subLabel = input<string>();
  readonly hint = input(true, { transform: booleanAttribute });
  readonly eager = input(false, { transform: booleanAttribute });
  /** What must stay in sight when the frame cuts the picture. */
  readonly position = input<string>();
  readonly replaceLabel = input<string>();
  readonly removeLabel = input<string>();
  readonly busyLabel = input<string>();

  readonly picked = output<File>();
  readonly removed = output();

  private readonly chooser = viewChild.required<ElementRef<HTMLInputElement>>('chooser');

  protected readonly circle = computed(() => this.shape() === 'circle');
  protected readonly showsHint = computed(() => this.hint() && !this.readonly() && !this.circle());
  protected readonly emptyName = computed(
    () => `${this.caption()}, ${this.subLabel() ?? translate('oppure scegli un file')}`,
  );
  protected readonly replaceName = computed(
    () => `${this.replaceLabel() ?? translate('Cambia foto')}, ${this.caption()}`,
  );

  constructor() {
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const injector = inject(Injector);
    effect(() => {
      // The button that removes a picture goes with it: the focus stays where the next one is chosen.
      if (this.value() || !host.querySelector('.remove:focus')) return;
      const choose = () => host.querySelector<HTMLElement>('.choose')?.focus({ preventScroll: true });
      afterNextRender(choose, { injector });
    });
  }

  open(): void {
    if (!this.readonly()) this.chooser().nativeElement.click();
  }

  protected onFile(): void {
    const chooser = this.chooser().nativeElement;
    const file = chooser.files?.[0];
    if (file) this.picked.emit(file);
    // without this, choosing the same file again would go unnoticed
    chooser.value = '';
  }
}
