import { type Signal, inject, signal } from '@angular/core';
import { map } from 'rxjs';
import type { Consent, ConsentTab } from '../../../../../contract/consents.ts';
import { StudiosApi } from '../../../core/api/studios-api.ts';
import { PagedList } from '../../../core/lists/paged-list.ts';
import { ServerResource } from '../../../core/server-state/server-resource.ts';
import { msg } from '../../../domain/translate.ts';
import { tabAdmitsConsent } from './form-texts.ts';

/** The consent forms in the current tab. Must be created in an injection context. */
export class FormList {
  private readonly api = inject(StudiosApi);
  readonly tab;
  readonly resource;
  readonly pages: PagedList<Consent[], Consent>;

  constructor(studioId: Signal<string>) {
    this.tab = signal<ConsentTab>('oggi');
    this.resource = new ServerResource<Consent[]>(
      () => this.pages.first(),
      msg('Non riusciamo a caricare i consensi. Controlla la connessione e riprova.'),
    );
    this.pages = new PagedList({
      // Load only the archive in batches, because the other lists stay short.
      name: () => (this.tab() === 'archivio' ? `${studioId()}/consensi` : null),
      read: (pagination) =>
        this.api.consents(studioId(), this.tab(), pagination).pipe(map(({ items }) => items)),
      itemsOf: (forms) => forms,
      held: this.resource.value,
      hold: (forms) => this.resource.update(() => forms),
    });
  }

  find(id: string | null): Consent | null {
    return this.resource.value()?.find((form) => form.id === id) ?? null;
  }

  /** Updates a form, and removes it if it no longer belongs to the current tab. */
  patchRow(id: string, changes: Partial<Consent>): void {
    this.resource.update((forms) =>
      forms
        .map((form) => (form.id === id ? { ...form, ...changes } : form))
        .filter((form) => form.id !== id || tabAdmitsConsent(this.tab(), form.state)),
    );
  }
}
