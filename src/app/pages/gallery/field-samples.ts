import { Component, signal } from '@angular/core';
import { CharCounter } from '../../ui/char-counter.ts';
import { Field } from '../../ui/field.ts';
import { FieldLabel } from '../../ui/field-label.ts';
import { IconButton } from '../../ui/icon-button.ts';
import { PasswordField } from '../../ui/password-field.ts';
import { TextArea, TextInput } from '../../ui/text-input.ts';
import { CLIENT, STUDIO } from './sample-names.ts';

@Component({
  selector: 'ui-field-samples',
  imports: [CharCounter, Field, FieldLabel, IconButton, PasswordField, TextArea, TextInput],
  templateUrl: './field-samples.html',
  styleUrl: './gallery.css',
})
export class FieldSamples {
  protected readonly client = CLIENT;
  protected readonly studio = STUDIO;
  protected readonly pw = signal('');
  protected readonly pwVisible = signal(false);
  protected readonly concept = signal('Una schiena ornamentale con');
}
