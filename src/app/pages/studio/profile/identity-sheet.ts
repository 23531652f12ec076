import { Component, computed, input, output } from '@angular/core';
import { STUDIO_PROFILE_LIMITS } from '../../../../../contract/limits.ts';
import type { Studio } from '../../../../../contract/studios.ts';
import { msg } from '../../../domain/translate.ts';
import { Card } from '../../../ui/card.ts';
import { CharCounter } from '../../../ui/char-counter.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { TextArea } from '../../../ui/text-input.ts';
import { Toggle, ToggleRow } from '../../../ui/toggle.ts';
import { Tr } from '../../../ui/tr.ts';
import { ProfileDraft } from './profile-draft.ts';
import { ProfileField } from './profile-field.ts';
import { type StudioIdentityForm, identityFormOf, identityPatch, identityProblems } from './profile-forms.ts';
import { SaveBar } from './save-bar.ts';

/** Sheet for editing the studio's name, address and description, and for publishing its page. */
@Component({
  selector: 'vl-studio-identity-sheet',
  imports: [
    Card,
    CharCounter,
    FieldLabel,
    ProfileField,
    SaveBar,
    Sheet,
    SheetTitle,
    TextArea,
    Toggle,
    ToggleRow,
    Tr,
  ],
  templateUrl: './identity-sheet.html',
  styleUrl: './sheet-form.css',
})
export class StudioIdentitySheet {
  readonly studio = input.required<Studio>();
  readonly closed = output();

  protected readonly draft = new ProfileDraft<StudioIdentityForm>({
    studio: this.studio,
    formOf: identityFormOf,
    patchOf: identityPatch,
    problemsOf: identityProblems,
    task: msg('salvare il profilo dello studio'),
    fallback: msg('Non siamo riusciti a salvarlo. Controlla la connessione e riprova.'),
    saved: () => this.closed.emit(),
  });
  protected readonly problems = computed(
    () => new Map(this.draft.problems().map(({ field, message }) => [field, message])),
  );
  protected readonly limits = STUDIO_PROFILE_LIMITS;
}
