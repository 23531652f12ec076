import { Component, computed, inject, input, signal } from '@angular/core';
import type { UnclaimedProfile } from '../../../../../contract/admin.ts';
import { BackNavigationService } from '../../../core/navigation/back-navigation.ts';
import type { ServerResource } from '../../../core/server-state/server-resource.ts';
import { translate } from '../../../domain/translate.ts';
import { BadgeLabel } from '../../../ui/badge.ts';
import { Button } from '../../../ui/button.ts';
import { Chevron } from '../../../ui/chevron.ts';
import { DividedList, DividedRow } from '../../../ui/divided-row.ts';
import { EmptyState } from '../../../ui/empty-state.ts';
import { ErrorState } from '../../../ui/error-state.ts';
import { LoadingRow } from '../../../ui/loading-row.ts';
import { SectionTitle } from '../../../ui/section-title.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { AdminUnclaimedAddSheet } from './add-sheet.ts';
import { AdminUnclaimedSheet } from './page-sheet.ts';
import { UnclaimedDraft } from './unclaimed-draft.ts';
import { PAGES_AT_ONCE, SEARCH_FROM, unclaimedRow, unclaimedView } from './unclaimed-rows.ts';

/** List of the pages that the staff has created for artists who haven't joined yet. */
@Component({
  selector: 'vl-unclaimed-pages',
  imports: [
    AdminUnclaimedAddSheet,
    AdminUnclaimedSheet,
    BadgeLabel,
    Button,
    Chevron,
    DividedList,
    DividedRow,
    EmptyState,
    ErrorState,
    LoadingRow,
    SectionTitle,
    TextInput,
    Tr,
  ],
  templateUrl: './unclaimed-pages.html',
  styleUrl: './unclaimed-pages.css',
})
export class UnclaimedPages {
  readonly list = input.required<ServerResource<UnclaimedProfile[]>>();

  protected readonly back = inject(BackNavigationService);
  protected readonly query = signal('');
  private readonly limit = signal(PAGES_AT_ONCE);
  private readonly openSlug = signal<string | null>(null);
  protected readonly adding = signal(false);
  /** Message about the last action. */
  protected readonly note = signal<string | null>(null);

  protected readonly known = computed(() => this.list().value() ?? []);
  /** Owned by this component, so that the form survives closing its sheet. */
  protected readonly draft = new UnclaimedDraft(this.known, this.adding, (page) => this.onAdded(page));
  private readonly view = computed(() => unclaimedView(this.known(), this.query(), this.limit()));
  protected readonly rows = computed(() => this.view().pages.map(unclaimedRow));
  protected readonly more = computed(() => this.view().more);
  protected readonly searchable = computed(() => this.known().length >= SEARCH_FROM || this.query() !== '');
  protected readonly opened = computed(
    () => this.known().find(({ slug }) => slug === this.openSlug()) ?? null,
  );

  protected search(text: string): void {
    this.query.set(text);
    this.limit.set(PAGES_AT_ONCE);
  }

  protected showMore(): void {
    this.limit.update((limit) => limit + PAGES_AT_ONCE);
  }

  protected open(slug: string | null): void {
    this.openSlug.set(slug);
  }

  private onAdded(page: UnclaimedProfile): void {
    const others = this.known().filter(({ slug }) => slug !== page.slug);
    this.list().set([...others, page]);
    this.adding.set(false);
    this.query.set('');
    this.note.set(
      translate('Pagina di {name} aggiunta. Senza foto finché non la rivendica.', { name: page.displayName }),
    );
  }

  protected readonly onTakenDown = (slug: string): void => {
    const name = this.known().find((page) => page.slug === slug)?.displayName ?? slug;
    this.list().update((pages) =>
      pages.map((page) => (page.slug === slug ? { ...page, hidden: true } : page)),
    );
    if (this.openSlug() === slug) this.open(null);
    this.note.set(translate('La pagina di {name} è tolta dal sito.', { name }));
  };
}
