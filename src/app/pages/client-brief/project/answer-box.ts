import {
  Component,
  type ElementRef,
  computed,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { ANSWER_MAX_PHOTOS, MESSAGE_MAX } from '../../../../../contract/limits.ts';
import type { Reply } from '../../../../../contract/projects.ts';
import { MediaApi } from '../../../core/api/media-api.ts';
import { ProjectsApi } from '../../../core/api/projects-api.ts';
import { errorText } from '../../../core/http.ts';
import { translate } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Spinner } from '../../../ui/spinner.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { MessageDrafts } from '../../conversation/message-drafts.ts';
import { ACCEPTED_IMAGE_TYPES } from '../../../domain/image-files.ts';

/** Answers an artist's question with words and photos. */
@Component({
  selector: 'vl-answer-box',
  imports: [Button, Spinner, TextInput, Tr],
  templateUrl: './answer-box.html',
  styleUrl: './answer-box.css',
})
export class AnswerBox {
  /** The project's public token. */
  readonly token = input.required<string>();
  readonly artistSlug = input.required<string>();
  readonly answered = output<Reply>();

  private readonly projects = inject(ProjectsApi);
  private readonly media = inject(MediaApi);
  private readonly drafts = inject(MessageDrafts);
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');
  private readonly picker = viewChild.required<ElementRef<HTMLInputElement>>('picker');

  protected readonly draft = computed(() => this.drafts.of(`${this.token()}/${this.artistSlug()}/answer`));
  protected readonly uploading = signal(false);
  protected readonly sending = signal(false);
  protected readonly invalid = signal(false);
  protected readonly error = signal<string | null>(null);
  protected readonly accepted = ACCEPTED_IMAGE_TYPES;
  protected readonly longest = MESSAGE_MAX;

  protected type(event: Event): void {
    const text = (event.target as HTMLInputElement).value;
    this.draft().text.set(text);
    if (!this.invalid() || !text.trim()) return;
    this.invalid.set(false);
    this.error.set(null);
  }

  protected addPhoto(): void {
    if (this.uploading()) return;
    if (this.draft().photos().length < ANSWER_MAX_PHOTOS) this.picker().nativeElement.click();
    else this.error.set(translate('Puoi allegare al massimo {n} foto.', { n: ANSWER_MAX_PHOTOS }));
  }

  protected async upload(): Promise<void> {
    const picker = this.picker().nativeElement;
    const file = picker.files?.[0];
    picker.value = '';
    if (!file) return;
    const { photos } = this.draft();
    this.uploading.set(true);
    this.error.set(null);
    try {
      const { url } = await firstValueFrom(this.media.upload(file, 'attachment'));
      photos.update((urls) => [...urls, url]);
    } catch (error) {
      this.error.set(errorText(error, translate('Non siamo riusciti a caricare la foto. Riprova.')));
    } finally {
      this.uploading.set(false);
    }
  }

  protected removePhoto(index: number): void {
    this.draft().photos.update((photos) => photos.toSpliced(index, 1));
    this.error.set(null);
  }

  protected async send(): Promise<void> {
    if (this.sending()) return;
    const text = this.draft().text().trim();
    if (!text) {
      this.invalid.set(true);
      this.error.set(translate('Scrivi prima la risposta, poi inviala.'));
      this.field().nativeElement.focus();
    } else if (this.uploading()) {
      this.error.set(translate('Aspetta che la foto finisca di caricarsi.'));
    } else {
      await this.sendAnswer(text, [...this.draft().photos()]);
    }
  }

  private async sendAnswer(text: string, photos: string[]): Promise<void> {
    const draft = this.draft();
    this.sending.set(true);
    this.error.set(null);
    try {
      const body = { text, ...(photos.length && { attachmentUrls: photos }) };
      const reply = await firstValueFrom(this.projects.answerQuestion(this.token(), this.artistSlug(), body));
      draft.text.set('');
      draft.photos.set([]);
      this.answered.emit(reply);
    } catch (error) {
      this.error.set(errorText(error, translate('Non siamo riusciti a inviare la risposta. Riprova.')));
    } finally {
      this.sending.set(false);
    }
  }
}
