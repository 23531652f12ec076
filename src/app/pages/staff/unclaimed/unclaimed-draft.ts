import { type Signal, computed, inject, signal } from '@angular/core';
import type { UnclaimedProfile } from '../../../../../contract/admin.ts';
import { AdminApi } from '../../../core/api/admin-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { msg } from '../../../domain/translate.ts';
import {
  EMPTY_FORM,
  type UnclaimedForm,
  checkUnclaimedForm,
  toggleUnclaimedStyle,
  unclaimedBody,
} from './unclaimed-form.ts';

/**
 * Form state of a new unclaimed page. It survives closing the sheet. Must be created in an injection context.
 */
export class UnclaimedDraft {
  private readonly api = inject(AdminApi);
  /** Existing pages, to prevent duplicates. */
  private readonly known: Signal<readonly UnclaimedProfile[]>;
  private readonly added: (page: UnclaimedProfile) => void;
  readonly sending: Mutation;
  private readonly typed = signal(EMPTY_FORM);
  /** Fields that were invalid when the form was last submitted and haven't been edited since. */
  private readonly blamed = signal<readonly (keyof UnclaimedForm)[]>([]);

  readonly form = this.typed.asReadonly();
  readonly errors = computed(() => {
    const errors = checkUnclaimedForm(this.form(), this.known());
    return Object.fromEntries(
      this.blamed().flatMap((field) => (errors[field] ? [[field, errors[field]]] : [])),
    ) as typeof errors;
  });
  readonly problem = computed(() => Object.values(this.errors()).join(' ') || this.sending.error());

  constructor(
    known: Signal<readonly UnclaimedProfile[]>,
    isOpen: () => boolean,
    added: (page: UnclaimedProfile) => void,
  ) {
    this.sending = new Mutation(isOpen);
    this.known = known;
    this.added = added;
  }

  set(field: Exclude<keyof UnclaimedForm, 'styleSlugs'>, value: string): void {
    this.typed.update((form) => ({ ...form, [field]: value }));
    this.blamed.update((fields) => fields.filter((other) => other !== field));
  }

  toggleStyle(slug: string): void {
    this.typed.update((form) => ({ ...form, styleSlugs: toggleUnclaimedStyle(form.styleSlugs, slug) }));
  }

  send(): void {
    if (this.sending.busy()) return;
    this.sending.clearError();
    this.blamed.set(Object.keys(checkUnclaimedForm(this.form(), this.known())) as (keyof UnclaimedForm)[]);
    if (this.blamed().length) return;
    this.sending.send(this.api.upsertUnclaimed(unclaimedBody(this.form())), {
      task: msg('salvare la pagina'),
      fallback: msg('Non è partita. Controlla la connessione e riprova.'),
      done: (page) => {
        this.typed.set(EMPTY_FORM);
        this.added(page);
      },
    });
  }
}
