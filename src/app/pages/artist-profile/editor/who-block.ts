import {
  Component,
  type ElementRef,
  afterRenderEffect,
  computed,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import type { ArtistProfile } from '../../../../../contract/artist-work.ts';
import {
  ARTIST_NAME_MAX,
  BIO_MAX,
  CITY_MAX,
  LANGUAGES_MAX,
  LANGUAGE_NAME_MAX,
  LOOKING_FOR_MAX,
  WORKPLACE_MAX,
} from '../../../../../contract/limits.ts';
import { MediaApi, photoNotSent } from '../../../core/pictures/media-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { unknownCityText } from '../../../domain/catalog/city-hint.ts';
import { ACCEPTED_IMAGE_TYPES } from '../../../domain/pictures/image-files.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Callout } from '../../../ui/callout.ts';
import { CharCounter } from '../../../ui/char-counter.ts';
import { ChipStrip } from '../../../ui/chip-strip.ts';
import { Chip } from '../../../ui/chip.ts';
import { FieldLabel } from '../../../ui/field-label.ts';
import { ImagePicker } from '../../../ui/image-picker.ts';
import { TextArea, TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { uniqueId } from '../../../ui/unique-id.ts';
import { FormBlock } from './form-block.ts';
import { languageChips, toggleLanguage, withTypedLanguage } from './languages.ts';
import { type ProfileWhoForm, whoForm, whoFormIssue, whoPayload } from './profile-forms.ts';

/** Form section about the artist: photos, names, texts and languages. */
@Component({
  selector: 'vl-profile-who-block',
  imports: [Button, Callout, CharCounter, Chip, ChipStrip, FieldLabel, ImagePicker, TextArea, TextInput, Tr],
  templateUrl: './who-block.html',
  styleUrls: ['./block.css', './who-block.css'],
})
export class ProfileWhoBlock {
  readonly profile = input.required<ArtistProfile>();
  readonly saved = output<ArtistProfile>();

  private readonly media = inject(MediaApi);
  private readonly languageField = viewChild<ElementRef<HTMLElement>>('language');

  protected readonly block = new FormBlock({
    profile: this.profile,
    formOf: whoForm,
    issueOf: whoFormIssue,
    payloadOf: whoPayload,
    saved: (profile) => this.saved.emit(profile),
  });
  protected readonly uploads = { coverUrl: new Mutation(), logoUrl: new Mutation() };
  protected readonly isUploading = computed(
    () => this.uploads.coverUrl.busy() || this.uploads.logoUrl.busy(),
  );

  protected readonly cityHint = computed(() => unknownCityText(this.block.form().city));
  protected readonly languages = computed(() => languageChips(this.block.form().languages));
  protected readonly languagesFull = computed(() => this.block.form().languages.length >= LANGUAGES_MAX);
  protected readonly addingLanguage = signal(false);
  protected readonly languageText = signal('');

  protected readonly id = uniqueId('who');
  protected readonly accept = ACCEPTED_IMAGE_TYPES;
  protected readonly nameMax = ARTIST_NAME_MAX;
  protected readonly cityMax = CITY_MAX;
  protected readonly studioMax = WORKPLACE_MAX;
  protected readonly bioMax = BIO_MAX;
  protected readonly lookingMax = LOOKING_FOR_MAX;
  protected readonly languageMax = LANGUAGE_NAME_MAX;

  constructor() {
    afterRenderEffect(() => this.languageField()?.nativeElement.focus());
  }

  protected patch(change: Partial<ProfileWhoForm>): void {
    this.uploads.coverUrl.clearError();
    this.uploads.logoUrl.clearError();
    this.block.patch(change);
  }

  /** Uploads a photo. It appears on the public page only once the section is saved. */
  protected upload(field: 'coverUrl' | 'logoUrl', file: File): void {
    this.uploads[field].send(this.media.upload(file, field === 'coverUrl' ? 'cover' : 'logo'), {
      task: msg('caricare la foto'),
      fallback: msg('La foto non è partita. Controlla la connessione e riprova.'),
      done: ({ url }) => this.patch({ [field]: url }),
      failed: photoNotSent,
    });
  }

  protected tapLanguage(name: string): void {
    this.patch({ languages: toggleLanguage(this.block.form().languages, name) });
  }

  protected addTypedLanguage(event: Event): void {
    event.preventDefault();
    if (!this.languageText().trim()) return;
    this.patch({ languages: withTypedLanguage(this.block.form().languages, this.languageText()) });
    this.languageText.set('');
    this.addingLanguage.set(false);
  }
}
