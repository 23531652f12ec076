import { Component, computed, input } from '@angular/core';
import { withElision } from '../domain/elision.ts';
import { splitAtPlaceholder } from '../domain/short-texts.ts';
import { currentLocale } from '../domain/translate.ts';

/** A sentence with one highlighted value, such as an email address. `text` contains the placeholder for the value. */
@Component({
  selector: 'vl-sentence',
  template: '{{ parts()[0] }}<strong>{{ value() }}</strong>{{ parts()[1] }}',
  styles: `
    @layer vl-ui {
      strong {
        color: var(--vl-cream);
        font-weight: 600;
        overflow-wrap: anywhere;
      }
    }
  `,
})
export class Sentence {
  readonly text = input.required<string>();
  readonly value = input.required<string>();

  protected readonly parts = computed(() => {
    const text = this.text();
    const [, placeholder = ''] = /\{(\w+)\}/.exec(text) ?? [];
    const [before, after] = splitAtPlaceholder(text, placeholder);
    return withElision(this.value(), before, after, currentLocale());
  });
}
