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
import { catchError, of } from 'rxjs';
import { ANSWER_MAX_PHOTOS, MESSAGE_MAX } from '../../../../../contract/limits.ts';
import type { Reply } from '../../../../../contract/projects.ts';
import { ProjectsApi } from '../../../core/api/projects-api.ts';
import { errorCode } from '../../../core/http/http.ts';
import { MediaApi, photoNotSent } from '../../../core/pictures/media-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { type DraftKey, DraftStorage, savedDraft } from '../../../core/unsent/draft-storage.ts';
import { MessageQueue } from '../../../core/unsent/message-queue.ts';
import { draftKey } from '../../../core/unsent/unsent-messages.ts';
import { ACCEPTED_IMAGE_TYPES } from '../../../domain/pictures/image-files.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Spinner } from '../../../ui/spinner.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';

interface AnswerDraft {
  readonly text: string;
  /** URLs of the uploaded photos. */
  readonly photos: readonly string[];
}

/** Form for answering an artist's question with text and photos. */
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
  /** Emits null if the request has changed meanwhile. The answer is then sent as a message. */
  readonly answered = output<Reply | null>();

  private readonly projects = inject(ProjectsApi);
  private readonly media = inject(MediaApi);
  private readonly queue = inject(MessageQueue);
  private readonly drafts = inject(DraftStorage);
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');
  private readonly picker = viewChild.required<ElementRef<HTMLInputElement>>('picker');

  private readonly draftKey = computed<DraftKey>(() => `answer/${this.token()}/${this.artistSlug()}`);
  protected readonly draft = savedDraft<AnswerDraft>(this.draftKey, () => ({ text: '', photos: [] }));
  protected readonly sending = new Mutation<'photo' | 'answer'>();
  protected readonly invalid = signal(false);
  protected readonly accepted = ACCEPTED_IMAGE_TYPES;
  protected readonly longest = MESSAGE_MAX;

  protected type(text: string): void {
    this.draft.update((draft) => ({ ...draft, text }));
    if (!this.invalid() || !text.trim()) return;
    this.invalid.set(false);
    this.sending.clearError();
  }

  protected addPhoto(): void {
    if (this.sending.busy()) return;
    if (this.draft().photos.length < ANSWER_MAX_PHOTOS) this.picker().nativeElement.click();
    else this.sending.setError(msg('Puoi allegare al massimo {n} foto.'), { n: ANSWER_MAX_PHOTOS });
  }

  protected upload(): void {
    const picker = this.picker().nativeElement;
    const file = picker.files?.[0];
    picker.value = '';
    if (!file) return;
    // Store the draft even if it is still empty. If it is gone once the upload has finished, the answer has
    // been sent without this photo.
    this.draft.update((draft) => ({ ...draft }));
    this.sending.send(this.media.upload(file, 'attachment'), {
      what: 'photo',
      task: msg('caricare la foto'),
      fallback: msg('Non siamo riusciti a caricare la foto. Riprova.'),
      stored: ({ url }) => {
        if (!this.drafts.get(this.draftKey())) return;
        this.draft.update((draft) => ({ ...draft, photos: [...draft.photos, url] }));
      },
      // Remove the message that asked to wait for the photo.
      done: () => !this.invalid() && this.sending.clearError(),
      failed: photoNotSent,
    });
  }

  protected removePhoto(index: number): void {
    this.draft.update((draft) => ({ ...draft, photos: draft.photos.toSpliced(index, 1) }));
    this.sending.clearError();
  }

  protected send(): void {
    const { text, photos } = this.draft();
    const words = text.trim();
    if (!words) {
      this.invalid.set(true);
      this.sending.setError(msg('Scrivi prima la risposta, poi inviala.'));
      this.field().nativeElement.focus();
      return;
    }
    if (this.sending.what() === 'photo') {
      this.sending.setError(msg('Aspetta che la foto finisca di caricarsi.'));
      return;
    }
    const to = { token: this.token(), artist: this.artistSlug() };
    const body = { text: words, ...(photos.length && { attachmentUrls: [...photos] }) };
    const answer = this.projects.answerQuestion(to.token, to.artist, body).pipe(
      catchError((error: unknown) => {
        if (errorCode(error) !== 'STATE_CHANGED') throw error;
        this.queue.add(to, { typed: words, text: words, attachments: photos, after: 0 });
        return of(null);
      }),
    );
    this.sending.send(answer, {
      what: 'answer',
      task: msg('mandare la risposta'),
      fallback: msg('Non siamo riusciti a inviare la risposta. Riprova.'),
      stored: () => {
        // Text that was typed while the answer was being sent becomes a draft in the conversation.
        const rest = this.draft().text.replace(text, '').trim();
        this.drafts.forget(this.draftKey());
        const message = draftKey(to);
        if (rest) this.drafts.keep(message, [this.drafts.get(message), rest].filter(Boolean).join(' '));
      },
      done: (reply) => this.answered.emit(reply),
      failed: (error) => {
        // The server deletes uploads that aren't sent for a long time. It doesn't say which one is missing,
        // so drop them all.
        if (errorCode(error) === 'IMAGE_UNKNOWN') this.draft.update((draft) => ({ ...draft, photos: [] }));
      },
    });
  }
}
