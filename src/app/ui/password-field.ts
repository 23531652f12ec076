import { Component, booleanAttribute, computed, forwardRef, input, model, signal } from '@angular/core';
import { type ControlValueAccessor, NG_VALUE_ACCESSOR } from '@angular/forms';
import { translate } from '../domain/translate.ts';
import { IconButton } from './icon-button.ts';
import { TextInput } from './text-input.ts';
import { uniqueId } from './unique-id.ts';

/** Password field with a button that reveals the text. Supports two-way binding and Angular forms. */
@Component({
  selector: 'vl-password-field',
  imports: [IconButton, TextInput],
  template: `
    <input
      #field
      vl-input
      [id]="fieldId()"
      [type]="visible() ? 'text' : 'password'"
      [value]="value()"
      [disabled]="disabledState()"
      [required]="required()"
      [invalid]="invalid()"
      [attr.placeholder]="(placeholder() ?? usualPlaceholder()) || null"
      [attr.autocomplete]="autocomplete() || null"
      [attr.name]="name() || null"
      [attr.aria-describedby]="describedBy() || null"
      autocapitalize="none"
      spellcheck="false"
      (input)="type(field.value)"
      (blur)="touched()"
    />
    <button
      type="button"
      vl-icon-button="pw"
      [glyph]="word()"
      [attr.aria-pressed]="visible()"
      [attr.aria-controls]="fieldId()"
      (click)="visible.set(!visible())"
    ></button>
  `,
  styles: `
    @layer vl-ui {
      :host {
        position: relative;
        display: block;
      }
      input {
        padding-right: calc(20px + 3.5rem);
      }
      input:lang(it) {
        padding-right: calc(8px + 3rem);
      }
    }
  `,
  providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: forwardRef(() => PasswordField), multi: true }],
})
export class PasswordField implements ControlValueAccessor {
  readonly value = model('');
  readonly visible = model(false);
  readonly placeholder = input<string>();
  readonly autocomplete = input('current-password');
  readonly name = input<string>();
  readonly required = input(false, { transform: booleanAttribute });
  readonly invalid = input(false, { transform: booleanAttribute });
  readonly inputId = input<string>();
  /** Id of an element that explains the field or describes its error. */
  readonly describedBy = input<string | null>();
  readonly showLabel = input<string>();
  readonly hideLabel = input<string>();

  private readonly automaticId = uniqueId('pw');
  protected readonly fieldId = computed(() => this.inputId() || this.automaticId);
  protected readonly usualPlaceholder = computed(() => translate('Password'));
  protected readonly word = computed(() =>
    this.visible() ? (this.hideLabel() ?? translate('nascondi')) : (this.showLabel() ?? translate('mostra')),
  );
  protected readonly disabledState = signal(false);

  private changed: (value: string) => void = () => undefined;
  protected touched: () => void = () => undefined;

  protected type(text: string): void {
    this.value.set(text);
    this.changed(text);
  }

  writeValue(value: unknown): void {
    this.value.set(value == null ? '' : String(value));
  }

  registerOnChange(changed: (value: string) => void): void {
    this.changed = changed;
  }

  registerOnTouched(touched: () => void): void {
    this.touched = touched;
  }

  setDisabledState(disabled: boolean): void {
    this.disabledState.set(disabled);
  }
}
