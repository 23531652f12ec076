import { Component, computed, inject, input, output, signal } from '@angular/core';
import type { Flash } from '../../../../../contract/discovery.ts';
import { FLASH_TITLE_MAX } from '../../../../../contract/limits.ts';
import type { Named } from '../../../../../contract/shared.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { MediaApi, photoNotSent } from '../../../core/pictures/media-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { styleLabel } from '../../../domain/brief/stored-names.ts';
import { DEFAULT_TIME_ZONE } from '../../../domain/dates/day-keys.ts';
import { formatMoney } from '../../../domain/money.ts';
import { ACCEPTED_IMAGE_TYPES } from '../../../domain/pictures/image-files.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { Chip } from '../../../ui/chip.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { ImagePicker } from '../../../ui/image-picker.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { StickyBar } from '../../../ui/sticky-bar.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import { toggleSlug } from '../work-fields.ts';
import {
  EMPTY_NEW_FLASH_FORM,
  isPriceWrong,
  isSizeWrong,
  type NewFlashForm,
  newFlashHint,
  newFlashPayload,
} from './new-flash.ts';

/**
 * Form values and photo upload of a new flash design. Owned by the page, so that both survive closing the
 * sheet. Must be created in an injection context.
 */
export class NewFlashDraft {
  readonly form = signal(EMPTY_NEW_FLASH_FORM);
  readonly uploading: Mutation;

  constructor(isOpen: () => boolean) {
    this.uploading = new Mutation(isOpen);
  }
}

@Component({
  selector: 'vl-lavori-flash-sheet',
  imports: [
    Button,
    Callout,
    Chip,
    ChipStrip,
    FieldLabel,
    ImagePicker,
    Sheet,
    SheetTitle,
    StickyBar,
    TextInput,
    Tr,
  ],
  templateUrl: './new-flash-sheet.html',
  styleUrl: '../work-sheet.css',
  styles: 'vl-image-picker { height: 190px }',
})
export class LavoriFlashSheet {
  readonly draft = input.required<NewFlashDraft>();
  /** Styles on the artist's profile. */
  readonly styles = input<readonly Named[]>([]);
  readonly tz = input(DEFAULT_TIME_ZONE);
  readonly created = output<Flash>();
  readonly closed = output();

  private readonly api = inject(ArtistApi);
  private readonly media = inject(MediaApi);
  protected readonly creating = new Mutation();

  protected readonly form = computed(() => this.draft().form());
  protected readonly uploading = computed(() => this.draft().uploading);
  protected readonly body = computed(() => newFlashPayload(this.form(), this.tz()));
  protected readonly hint = computed(() => newFlashHint(this.form()));
  protected readonly isPriceWrong = computed(() => isPriceWrong(this.form()));
  protected readonly isSizeWrong = computed(() => isSizeWrong(this.form()));
  protected readonly samplePrice = computed(() => formatMoney(26_000));

  protected readonly accept = ACCEPTED_IMAGE_TYPES;
  protected readonly styleLabel = styleLabel;
  protected readonly id = uniqueId('flash');
  protected readonly longestTitle = FLASH_TITLE_MAX;
  protected readonly hintId = `${this.id}-hint`;

  protected patch(change: Partial<NewFlashForm>): void {
    this.draft().form.update((form) => ({ ...form, ...change }));
  }

  protected upload(file: File): void {
    this.uploading().send(this.media.upload(file, 'flash'), {
      task: msg('caricare la foto'),
      fallback: msg('La foto non è partita. Controlla la connessione e riprova.'),
      done: ({ url }) => this.patch({ imageUrl: url }),
      failed: photoNotSent,
    });
  }

  protected tapStyle(slug: string): void {
    this.patch({ styleSlug: toggleSlug(this.form().styleSlug, slug) });
  }

  protected create(until: HTMLInputElement): void {
    const body = this.body();
    // An incomplete date, or a year typed as "27", would be ignored, and the design would have no end date.
    if (!body || !until.reportValidity()) return;
    this.creating.send(this.api.addFlash(body), {
      task: msg('mettere il flash sul muro'),
      fallback: msg('Il flash non è andato sul muro. Riprova.'),
      done: (design) => this.created.emit(design),
    });
  }

  protected close(): void {
    if (this.creating.busy()) return;
    this.uploading().clearError();
    this.closed.emit();
  }
}
