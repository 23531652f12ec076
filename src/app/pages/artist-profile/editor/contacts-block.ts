import { Component, input, output } from '@angular/core';
import type { ArtistProfile } from '../../../../../contract/artist-work.ts';
import { INSTAGRAM_INPUT_MAX, LINK_MAX, MAX_EMAIL_LENGTH } from '../../../../../contract/limits.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Toggle, ToggleRow } from '../../../ui/toggle.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import { FormBlock } from './form-block.ts';
import { contactsForm, contactsFormIssue, contactsPayload } from './profile-forms.ts';

@Component({
  selector: 'vl-profile-contacts-block',
  imports: [Button, Callout, FieldLabel, TextInput, Toggle, ToggleRow, Tr],
  template: `
    <div class="vl-fields">
      <div>
        <label vl-field-label [attr.for]="id + '-instagram'">{{ 'Instagram' | tr }}</label>
        <input
          #instagram
          vl-input
          autocomplete="off"
          autocapitalize="none"
          spellcheck="false"
          [attr.maxlength]="instagramMax"
          placeholder="nome.cognome"
          [id]="id + '-instagram'"
          [value]="block.form().instagram"
          (input)="block.patch({ instagram: instagram.value })"
        />
      </div>
      <div>
        <label vl-field-label [attr.for]="id + '-email'">{{ 'Email pubblica' | tr }}</label>
        <input
          #email
          vl-input
          type="email"
          autocomplete="email"
          [attr.maxlength]="emailMax"
          [id]="id + '-email'"
          [value]="block.form().publicEmail"
          (input)="block.patch({ publicEmail: email.value })"
        />
      </div>
      <vl-toggle-row
        class="is-wide"
        [label]="'Mostra l’email sul profilo' | tr"
        [sub]="'Spento, i clienti ti scrivono solo da Vellora.' | tr"
      >
        <button
          vl-toggle
          [checked]="block.form().showPublicEmail"
          (checkedChange)="block.patch({ showPublicEmail: $event })"
        ></button>
      </vl-toggle-row>
      <div class="is-wide">
        <label vl-field-label [attr.for]="id + '-site'" [suffix]="'· facoltativo' | tr">
          {{ 'Sito' | tr }}
        </label>
        <input
          #site
          vl-input
          inputmode="url"
          autocomplete="url"
          autocapitalize="none"
          spellcheck="false"
          [attr.maxlength]="linkMax"
          placeholder="ilmiosito.example.org"
          [id]="id + '-site'"
          [value]="block.form().website"
          (input)="block.patch({ website: site.value })"
        />
      </div>
      @if (block.issue(); as issue) {
        <p class="vl-warn-line is-wide">{{ issue }}</p>
      }
    </div>
    <div class="save">
      @if (block.sending.error(); as error) {
        <vl-callout alert layout="bar">{{ error }}</vl-callout>
      }
      <button type="button" vl-button block [disabled]="!block.canSave()" (click)="block.save()">
        {{ block.saveLabel() }}
      </button>
    </div>
  `,
  styleUrl: './block.css',
})
export class ProfileContactsBlock {
  readonly profile = input.required<ArtistProfile>();
  readonly saved = output<ArtistProfile>();

  protected readonly block = new FormBlock({
    profile: this.profile,
    formOf: contactsForm,
    issueOf: contactsFormIssue,
    payloadOf: contactsPayload,
    saved: (profile) => this.saved.emit(profile),
  });
  protected readonly id = uniqueId('contacts');
  protected readonly instagramMax = INSTAGRAM_INPUT_MAX;
  protected readonly emailMax = MAX_EMAIL_LENGTH;
  protected readonly linkMax = LINK_MAX;
}
