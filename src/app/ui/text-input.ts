import { Directive, ElementRef, afterNextRender, booleanAttribute, inject, input } from '@angular/core';
import { kindOr, numberOr } from './input-values.ts';

export type InputSize = 'md' | 'compact' | 'answer';

/** A single-line text field, or a button or select that looks like one. */
@Directive({
  selector: 'input[vl-input], button[vl-input], select[vl-input]',
  host: {
    class: 'vl-input',
    '[class.vl-input--compact]': "size() === 'compact'",
    '[class.vl-input--answer]': "size() === 'answer'",
    '[class.vl-input--invalid]': 'invalid()',
    '[attr.aria-invalid]': 'invalid() || null',
  },
})
export class TextInput {
  readonly size = input('md', { alias: 'vl-input', transform: kindOr<InputSize>('md') });
  readonly invalid = input(false, { transform: booleanAttribute });

  constructor() {
    keepEarlyText();
    keepHalfTypedDay();
  }
}

@Directive({
  selector: 'textarea[vl-textarea]',
  host: {
    class: 'vl-textarea',
    '[style.height.rem]': 'h() / 16',
    '[attr.aria-invalid]': 'invalid() || null',
  },
})
export class TextArea {
  /** Height in pixels at the browser's default font size. It grows with the font size. */
  readonly h = input(90, { transform: numberOr(90) });
  readonly invalid = input(false, { transform: booleanAttribute });

  constructor() {
    keepEarlyText();
  }
}

@Directive({ selector: 'input[type=range][vl-slider]', host: { class: 'vl-slider' } })
export class Slider {}

/**
 * Users can type into a server-rendered page before hydration, but the first render then clears the field. This
 * restores the text and fires an `input` event, so that the page receives it.
 */
function keepEarlyText(): void {
  const field = inject<ElementRef<HTMLInputElement | HTMLTextAreaElement>>(ElementRef).nativeElement;
  const early = field.value;
  if (!early) return;
  afterNextRender(() => {
    if (field.value === early) return;
    field.value = early;
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
}

/**
 * While a date is being typed over another one, the field's value is empty for a moment. If the page wrote
 * that value back, the browser would lose the typed digits: 01/02 would become 10/02.
 */
function keepHalfTypedDay(): void {
  const field = inject<ElementRef<HTMLInputElement>>(ElementRef).nativeElement;
  afterNextRender(() => {
    const value = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value');
    if (field.type !== 'date' || !value) return;
    const set = (text: string) => {
      if (text !== field.value) value.set?.call(field, text);
    };
    Object.defineProperty(field, 'value', { ...value, set });
  });
}
