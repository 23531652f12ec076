import { type Signal, type WritableSignal, computed, inject, signal } from '@angular/core';
import type { ArtistProfile, ArtistProfilePatch } from '../../../../../contract/artist-work.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { changedFields, withChanges } from '../../../domain/changes.ts';
import { msg, translate } from '../../../domain/translate.ts';
import { syncedFormState } from '../../../ui/form-state.ts';
import { isSameForm, type ProfileContactsForm, type ProfileWhoForm } from './profile-forms.ts';

interface BlockOptions<T> {
  readonly profile: () => ArtistProfile;
  readonly formOf: (profile: ArtistProfile) => T;
  readonly issueOf: (form: T, saved: T) => string;
  readonly payloadOf: (form: T) => ArtistProfilePatch;
  readonly saved: (profile: ArtistProfile) => void;
}

/** Section of the profile form that is edited locally and saved with its own button. */
export class FormBlock<T extends ProfileWhoForm | ProfileContactsForm> {
  private readonly options: BlockOptions<T>;
  private readonly api = inject(ArtistApi);
  private readonly stored: Signal<T>;
  private readonly isSaved = signal(false);
  readonly sending = new Mutation();

  readonly form: WritableSignal<T>;
  /** Message about an invalid field. Empty if the form is valid or unchanged. */
  readonly issue: Signal<string>;
  readonly canSave: Signal<boolean>;
  readonly saveLabel: Signal<string>;

  constructor(options: BlockOptions<T>) {
    this.options = options;
    this.stored = computed(() => options.formOf(options.profile()));
    this.form = syncedFormState(this.stored);
    const isChanged = computed(() => !isSameForm(this.form(), this.stored()));
    this.issue = computed(() => (isChanged() ? options.issueOf(this.form(), this.stored()) : ''));
    this.canSave = computed(() => isChanged() && !this.issue() && !this.sending.busy());
    this.saveLabel = computed(() => {
      if (this.sending.busy()) return translate('Salvo…');
      return this.isSaved() && !isChanged() ? `${translate('Salvato')} ✓` : translate('Salva');
    });
  }

  patch(change: Partial<T>): void {
    this.form.update((form) => ({ ...form, ...change }));
    this.isSaved.set(false);
    this.sending.clearError();
  }

  save(): void {
    if (!this.canSave()) return;
    const sent = this.form();
    const { formOf, payloadOf, saved } = this.options;
    const changes = changedFields(payloadOf(this.stored()), payloadOf(sent));
    this.sending.send(this.api.updateProfile(changes), {
      task: msg('salvare il tuo profilo'),
      fallback: msg('Non ho salvato. Controlla la connessione e riprova.'),
      done: (profile) => {
        saved(profile);
        // Keep edits made while the request was in flight.
        this.form.update((form) => withChanges(formOf(profile), sent, form));
        this.isSaved.set(true);
      },
    });
  }
}
