import { Component, computed, input, output, signal } from '@angular/core';
import { LINK_MAX, MAX_EMAIL_LENGTH, STUDIO_PROFILE_LIMITS } from '../../../../../contract/limits.ts';
import type { Studio } from '../../../../../contract/studios.ts';
import { msg } from '../../../domain/translate.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { Tr } from '../../../ui/tr.ts';
import { ProfileDraft } from './profile-draft.ts';
import { ProfileField } from './profile-field.ts';
import {
  type ContactField,
  type StudioContactsForm,
  contactsFormOf,
  contactsPatch,
  contactsProblems,
  tidyContact,
} from './profile-forms.ts';
import { SaveBar } from './save-bar.ts';

interface ContactInput {
  readonly field: ContactField;
  readonly label: string;
  readonly type: string;
  readonly autocomplete: string;
  readonly maxLength: number;
  readonly placeholder: string;
  readonly hint?: string;
}

const INPUTS: readonly ContactInput[] = [
  {
    field: 'publicEmail',
    label: msg('Email pubblica'),
    type: 'email',
    autocomplete: 'email',
    maxLength: MAX_EMAIL_LENGTH,
    placeholder: 'ciao@ago-nero.example',
    hint: msg('Lasciala vuota se preferisci ricevere tutto dal modulo richiesta.'),
  },
  {
    field: 'phone',
    label: msg('Telefono'),
    type: 'tel',
    autocomplete: 'tel',
    maxLength: STUDIO_PROFILE_LIMITS.phoneMax,
    placeholder: '+39 02 1234 5678',
  },
  {
    field: 'instagram',
    label: msg('Instagram'),
    type: 'text',
    autocomplete: 'off',
    // Long enough for a pasted link to the profile.
    maxLength: LINK_MAX,
    placeholder: '@ago.nero',
    hint: msg('Il nome del profilo o il suo link: teniamo solo il nome.'),
  },
  {
    field: 'website',
    label: msg('Sito web'),
    type: 'url',
    autocomplete: 'url',
    maxLength: STUDIO_PROFILE_LIMITS.websiteMax,
    placeholder: 'ago-nero.example',
  },
];

@Component({
  selector: 'vl-studio-contacts-sheet',
  imports: [ProfileField, SaveBar, Sheet, SheetTitle, Tr],
  template: `
    <vl-sheet (closed)="closed.emit()">
      <vl-sheet-title>{{ 'Contatti' | tr }}</vl-sheet-title>
      <p class="vl-p-help">
        {{ 'Come raggiungere lo studio. Tutti facoltativi: lascia vuoto quello che non usi.' | tr }}
      </p>
      <form class="vl-fields" novalidate (submit)="draft.save($event)">
        @for (contact of inputs; track contact.field) {
          <vl-studio-profile-field
            exact
            [type]="contact.type"
            [autocomplete]="contact.autocomplete"
            [label]="contact.label | tr"
            [maxLength]="contact.maxLength"
            [placeholder]="contact.placeholder"
            [hint]="contact.hint | tr"
            [problem]="problems().get(contact.field)"
            [value]="draft.form()[contact.field]"
            (valueChange)="type(contact.field, $event)"
            (left)="leave(contact.field)"
          />
        }
        <vl-studio-save-bar
          [failure]="draft.sending.heading('Non salvato' | tr)"
          [error]="draft.sending.error()"
          [ready]="draft.canSave()"
          [busy]="draft.sending.busy()"
        />
      </form>
    </vl-sheet>
  `,
  styleUrl: './sheet-form.css',
})
export class StudioContactsSheet {
  readonly studio = input.required<Studio>();
  readonly closed = output();

  protected readonly draft = new ProfileDraft<StudioContactsForm>({
    studio: this.studio,
    formOf: contactsFormOf,
    patchOf: contactsPatch,
    problemsOf: contactsProblems,
    task: msg('salvare i contatti dello studio'),
    fallback: msg('Non siamo riusciti a salvarli. Controlla la connessione e riprova.'),
    saved: () => this.closed.emit(),
  });
  /** The fields that have lost focus. Format errors are only shown for these. */
  private readonly left = signal<readonly string[]>([]);
  protected readonly problems = computed(
    () =>
      new Map(
        this.draft
          .problems()
          .filter(({ field, kind }) => kind !== 'format' || this.left().includes(field))
          .map(({ field, message }) => [field, message]),
      ),
  );
  protected readonly inputs = INPUTS;

  protected type(field: ContactField, text: string): void {
    this.draft.change({ [field]: text });
  }

  protected leave(field: ContactField): void {
    this.left.update((fields) => [...fields, field]);
    const typed = this.draft.form()[field];
    const tidy = tidyContact(field, typed);
    if (tidy !== typed) this.type(field, tidy);
  }
}
