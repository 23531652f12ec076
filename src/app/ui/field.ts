import { Component, booleanAttribute, computed, input, model } from '@angular/core';
import { TextInput } from './text-input.ts';
import { uniqueId } from './unique-id.ts';

/** The input's `autocomplete` token. */
export type FieldContent = 'name' | 'email' | 'tel' | 'new-password' | 'organization' | 'address-level2';

/** Attributes that an input needs for its content. They also determine a phone's keyboard. */
interface Typing {
  readonly type?: string;
  readonly inputmode?: string;
  readonly autocapitalize?: string;
  readonly spellcheck?: string;
}

const LETTER_BY_LETTER: Typing = { autocapitalize: 'none', spellcheck: 'false' };

const TYPING: Readonly<Partial<Record<FieldContent, Typing>>> = {
  name: { autocapitalize: 'words' },
  email: { type: 'email', inputmode: 'email', ...LETTER_BY_LETTER },
  tel: { type: 'tel' },
  'new-password': { type: 'password', ...LETTER_BY_LETTER },
};

/** Text field for personal details. Its label is shown as a placeholder. */
@Component({
  selector: 'vl-field',
  imports: [TextInput],
  template: `
    <input
      #field
      vl-input
      [type]="type()"
      [placeholder]="label()"
      [value]="value()"
      [invalid]="invalid() || !!error()"
      [attr.id]="inputId()"
      [attr.name]="name() ?? autocomplete()"
      [attr.autocomplete]="autocomplete()"
      [attr.inputmode]="typing().inputmode"
      [attr.autocapitalize]="typing().autocapitalize"
      [attr.spellcheck]="typing().spellcheck"
      [attr.maxlength]="maxlength()"
      [attr.aria-label]="label()"
      [attr.aria-describedby]="error() ? errorId : describedBy()"
      (input)="value.set(field.value)"
    />
    @if (error(); as text) {
      <p class="vl-problem" role="alert" [id]="errorId">{{ text }}</p>
    }
  `,
  styles: `
    @layer vl-ui {
      :host {
        display: block;
      }
    }
  `,
})
export class Field {
  readonly value = model('');
  readonly label = input.required<string>();
  readonly autocomplete = input.required<FieldContent>();
  readonly name = input<string>();
  readonly maxlength = input<number | string>();
  readonly inputId = input<string>();
  /** Shows a password in plain text. */
  readonly visible = input(false, { transform: booleanAttribute });
  /** Error message to show below the field. */
  readonly error = input<string>();
  readonly invalid = input(false, { transform: booleanAttribute });
  /** Id of an element elsewhere that describes the error. */
  readonly describedBy = input<string | null>();

  protected readonly errorId = uniqueId('field-err');
  protected readonly typing = computed(() => TYPING[this.autocomplete()] ?? {});
  protected readonly type = computed(() => (this.visible() ? 'text' : (this.typing().type ?? 'text')));
}
