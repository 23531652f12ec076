import { Component, computed, input, output, signal } from '@angular/core';
import { UNCLAIMED_LIMITS } from '../../../../../contract/limits.ts';
import { styleNameBySlug } from '../../../domain/catalog/style-names.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Chip } from '../../../ui/chip.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { TextArea, TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import type { UnclaimedDraft } from './unclaimed-draft.ts';
import { styleMatches } from './unclaimed-form.ts';

/** Sheet for creating an artist's page from public information. */
@Component({
  selector: 'vl-admin-unclaimed-add-sheet',
  imports: [Button, Callout, Chip, ChipStrip, FieldLabel, Sheet, SheetTitle, TextArea, TextInput, Tr],
  templateUrl: './add-sheet.html',
  styleUrls: ['../facts.css', './add-sheet.css'],
})
export class AdminUnclaimedAddSheet {
  readonly draft = input.required<UnclaimedDraft>();
  readonly closed = output();

  protected readonly limits = UNCLAIMED_LIMITS;
  protected readonly ids = { source: uniqueId('source'), styles: uniqueId('styles') };
  protected readonly lines = [
    {
      field: 'displayName',
      label: msg('Nome d’arte'),
      placeholder: msg('Nome d’arte'),
      max: UNCLAIMED_LIMITS.displayName,
    },
    {
      field: 'where',
      label: msg('Da dove viene'),
      placeholder: msg('Da dove viene (es. Auckland, Nuova Zelanda)'),
      max: UNCLAIMED_LIMITS.where,
    },
    {
      field: 'city',
      label: msg('Città, se è in Italia'),
      placeholder: msg('Città, se è in Italia (facoltativa)'),
      max: UNCLAIMED_LIMITS.city,
    },
  ] as const;

  protected readonly search = signal('');
  protected readonly found = computed(() => styleMatches(this.search(), this.draft().form().styleSlugs));
  protected readonly picked = computed(() =>
    this.draft()
      .form()
      .styleSlugs.map((slug) => ({ slug, name: styleNameBySlug(slug) ?? slug })),
  );

  protected add(slug: string): void {
    this.draft().toggleStyle(slug);
    this.search.set('');
  }

  protected submit(event: Event): void {
    event.preventDefault();
    this.draft().send();
  }
}
