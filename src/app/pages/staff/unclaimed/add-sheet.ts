import { Component, computed, inject, input, output, signal } from '@angular/core';
import type { UnclaimedProfile } from '../../../../../contract/admin.ts';
import { UNCLAIMED_LIMITS } from '../../../../../contract/limits.ts';
import { AdminApi } from '../../../core/api/admin-api.ts';
import { Sending } from '../../../core/sending.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { Chip } from '../../../ui/chip.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { TextArea, TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import {
  EMPTY_FORM,
  type UnclaimedForm,
  styleMatches,
  styleName,
  toggleUnclaimedStyle,
  unclaimedBody,
  checkUnclaimedForm,
} from './unclaimed-form.ts';

/** Makes a page from what is public about an artist. What was typed stays until the page is made. */
@Component({
  selector: 'vl-admin-unclaimed-add-sheet',
  imports: [
    Button,
    Callout,
    Chip,
    ChipStrip,
    FieldLabel,
    Sheet,
    SheetContent,
    SheetTitle,
    TextArea,
    TextInput,
    Tr,
  ],
  templateUrl: './add-sheet.html',
  styleUrls: ['../facts.css', './add-sheet.css'],
})
export class AdminUnclaimedAddSheet {
  readonly open = input(false);
  /** The pages that there are: none is made twice. */
  readonly known = input<readonly UnclaimedProfile[]>([]);
  readonly added = output<UnclaimedProfile>();
  readonly closed = output();

  private readonly api = inject(AdminApi);
  protected readonly sending = new Sending();
  protected readonly form = signal(EMPTY_FORM);
  /** The fields that were wrong when the form was last sent, as long as they weren't touched since. */
  private readonly blamed = signal<readonly (keyof UnclaimedForm)[]>([]);
  protected readonly errors = computed(() => {
    const errors = checkUnclaimedForm(this.form(), this.known());
    return Object.fromEntries(
      this.blamed().flatMap((field) => (errors[field] ? [[field, errors[field]]] : [])),
    ) as typeof errors;
  });
  protected readonly problem = computed(() => Object.values(this.errors()).join(' ') || this.sending.error());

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
  protected readonly found = computed(() => styleMatches(this.search(), this.form().styleSlugs));
  protected readonly picked = computed(() =>
    this.form().styleSlugs.map((slug) => ({ slug, name: styleName(slug) })),
  );

  protected set(field: Exclude<keyof UnclaimedForm, 'styleSlugs'>, value: string): void {
    this.form.update((form) => ({ ...form, [field]: value }));
    this.blamed.update((fields) => fields.filter((other) => other !== field));
  }

  protected toggle(slug: string): void {
    this.form.update((form) => ({ ...form, styleSlugs: toggleUnclaimedStyle(form.styleSlugs, slug) }));
  }

  protected add(slug: string): void {
    this.toggle(slug);
    this.search.set('');
  }

  protected submit(event: Event): void {
    event.preventDefault();
    if (this.sending.busy()) return;
    this.sending.forgive();
    this.blamed.set(Object.keys(checkUnclaimedForm(this.form(), this.known())) as (keyof UnclaimedForm)[]);
    if (this.blamed().length) return;
    this.sending.send(this.api.upsertUnclaimed(unclaimedBody(this.form())), {
      fallback: msg('Non è partita. Controlla la connessione e riprova.'),
      done: (page) => {
        this.form.set(EMPTY_FORM);
        this.search.set('');
        this.added.emit(page);
      },
    });
  }
}
