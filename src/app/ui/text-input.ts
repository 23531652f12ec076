import { Directive, ElementRef, afterNextRender, booleanAttribute, inject, input } from '@angular/core';
import { kindOr, numberOr } from './input-values.ts';

export type InputSize = 'md' | 'compact' | 'answer';

/** A line of text to type, or a choice that looks like one. */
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

/** Several lines of text to type. */
@Directive({
  selector: 'textarea[vl-textarea]',
  host: {
    class: 'vl-textarea',
    '[style.height.rem]': 'h() / 16',
    '[attr.aria-invalid]': 'invalid() || null',
  },
})
export class TextArea {
  /** In px where the browser's text has its usual size; it grows with the text. */
  readonly h = input(90, { transform: numberOr(90) });
  readonly invalid = input(false, { transform: booleanAttribute });

  constructor() {
    keepEarlyText();
  }
}

/** A value to set by dragging. */
@Directive({ selector: 'input[type=range][vl-slider]', host: { class: 'vl-slider' } })
export class Slider {}

/**
 * A page that came finished from the server can be typed into before it wakes up, and its first render then
 * empties the field. The text is put back as if it were typed again, so that the page hears of it.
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
 * While a day is typed over another one, its field has no value for a moment. A page that writes this back would make
 * the browser forget the digits: 01/02 became 10/02.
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
