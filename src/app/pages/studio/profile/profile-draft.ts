import { type Signal, type WritableSignal, computed, inject } from '@angular/core';
import type { Studio, StudioProfilePatch } from '../../../../../contract/studios.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { syncedFormState } from '../../../ui/form-state.ts';
import { StudioStore } from '../studio-store.ts';
import type { FieldProblem } from './profile-forms.ts';

interface DraftOptions<Form> {
  readonly studio: () => Studio;
  readonly formOf: (studio: Studio) => Form;
  readonly patchOf: (form: Form, studio: Studio) => StudioProfilePatch;
  readonly problemsOf: (form: Form, studio: Studio) => FieldProblem[];
  readonly task: string;
  readonly fallback: string;
  readonly saved: () => void;
}

/** The form of a sheet that edits a part of the studio's profile. All changes are saved together. */
export class ProfileDraft<Form extends object> {
  private readonly options: DraftOptions<Form>;
  private readonly store = inject(StudioStore);
  private readonly patch: Signal<StudioProfilePatch>;

  readonly sending = new Mutation();
  readonly form: WritableSignal<Form>;
  readonly problems: Signal<readonly FieldProblem[]>;
  readonly canSave: Signal<boolean>;

  constructor(options: DraftOptions<Form>) {
    const { studio, formOf, patchOf, problemsOf } = options;
    this.options = options;
    this.form = syncedFormState(() => formOf(studio()));
    this.patch = computed(() => patchOf(this.form(), studio()));
    this.problems = computed(() => problemsOf(this.form(), studio()));
    this.canSave = computed(
      () => Object.keys(this.patch()).length > 0 && !this.problems().length && !this.sending.busy(),
    );
  }

  change(change: Partial<Form>): void {
    this.form.update((form) => ({ ...form, ...change }));
    this.sending.clearError();
  }

  save(event: Event): void {
    event.preventDefault();
    if (!this.canSave()) return;
    const { task, fallback, saved } = this.options;
    this.sending.send(this.store.saveProfile(this.patch()), { task, fallback, done: saved });
  }
}
