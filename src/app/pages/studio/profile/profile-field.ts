import { Component, booleanAttribute, input, model, output } from '@angular/core';
import { FieldLabel } from '../../../ui/field-label.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { uniqueId } from '../../../ui/unique-id.ts';

/** A text field with a label above it, and a hint or an error below. */
@Component({
  selector: 'vl-studio-profile-field',
  imports: [FieldLabel, TextInput],
  template: `
    <label vl-field-label [attr.for]="id" [suffix]="suffix()">{{ label() }}</label>
    <input
      #field
      vl-input
      [id]="id"
      [type]="type()"
      [attr.autocomplete]="autocomplete()"
      [attr.autocapitalize]="exact() ? 'none' : null"
      [attr.spellcheck]="exact() ? 'false' : null"
      [maxLength]="maxLength()"
      [placeholder]="placeholder()"
      [invalid]="!!problem()"
      [attr.aria-describedby]="problem() || hint() ? noteId : null"
      [value]="value()"
      (input)="value.set(field.value)"
      (blur)="left.emit()"
    />
    @if (problem() || hint(); as note) {
      <p [class]="problem() ? 'vl-problem' : 'vl-hint'" [id]="noteId">{{ note }}</p>
    }
  `,
  styles: ':host { display: block }',
})
export class ProfileField {
  readonly value = model.required<string>();
  readonly label = input.required<string>();
  readonly suffix = input<string>();
  readonly autocomplete = input.required<string>();
  readonly maxLength = input.required<number>();
  readonly type = input('text');
  readonly placeholder = input('');
  /** Turns off automatic capitals and the spell checker. */
  readonly exact = input(false, { transform: booleanAttribute });
  readonly hint = input<string>();
  /** The error text, shown instead of the hint. */
  readonly problem = input<string>();
  readonly left = output();

  protected readonly id = uniqueId('profile-field');
  protected readonly noteId = `${this.id}-note`;
}
