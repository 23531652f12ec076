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
