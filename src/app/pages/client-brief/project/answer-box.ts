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
import { ANSWER_MAX_PHOTOS, MESSAGE_MAX } from '../../../../../contract/limits.ts';
import type { Reply } from '../../../../../contract/projects.ts';
import { MediaApi } from '../../../core/api/media-api.ts';
import { ProjectsApi } from '../../../core/api/projects-api.ts';
import { errorCode } from '../../../core/http.ts';
import { KeptWords, type WordsName, keptWords } from '../../../core/kept-words.ts';
import { MissedFailures } from '../../../core/missed-failures.ts';
import { Sending } from '../../../core/sending.ts';
import { draftName } from '../../../core/unsent-messages.ts';
import { ACCEPTED_IMAGE_TYPES } from '../../../domain/image-files.ts';
import { msg } from '../../../domain/translate.ts';
import { Button } from '../../../ui/button.ts';
import { Spinner } from '../../../ui/spinner.ts';
import { TextInput } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';

interface AnswerDraft {
  readonly text: string;
  /** Addresses of photos that are uploaded already. */
  readonly photos: readonly string[];
}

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
  private readonly missed = inject(MissedFailures);
  private readonly words = inject(KeptWords);
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');
  private readonly picker = viewChild.required<ElementRef<HTMLInputElement>>('picker');

  private readonly name = computed<WordsName>(() => `answer/${this.token()}/${this.artistSlug()}`);
  protected readonly draft = keptWords<AnswerDraft>(this.name, () => ({ text: '', photos: [] }));
  protected readonly sending = new Sending<'photo' | 'answer'>();
  protected readonly invalid = signal(false);
  protected readonly accepted = ACCEPTED_IMAGE_TYPES;
  protected readonly longest = MESSAGE_MAX;

  protected type(text: string): void {
    this.draft.update((draft) => ({ ...draft, text }));
    if (!this.invalid() || !text.trim()) return;
    this.invalid.set(false);
    this.sending.forgive();
  }

  protected addPhoto(): void {
    if (this.sending.busy()) return;
    if (this.draft().photos.length < ANSWER_MAX_PHOTOS) this.picker().nativeElement.click();
    else this.sending.refuse(msg('Puoi allegare al massimo {n} foto.'), { n: ANSWER_MAX_PHOTOS });
  }

  protected upload(): void {
    const picker = this.picker().nativeElement;
    const file = picker.files?.[0];
    picker.value = '';
    if (!file) return;
    // Begun by now: a photo that finds no answer any more comes too late for it.
    this.draft.update((draft) => ({ ...draft }));
    this.sending.send(this.media.upload(file, 'attachment'), {
      what: 'photo',
      task: msg('caricare la foto'),
      fallback: msg('Non siamo riusciti a caricare la foto. Riprova.'),
      stored: ({ url }) => {
        if (!this.words.get(this.name())) return;
        this.draft.update((draft) => ({ ...draft, photos: [...draft.photos, url] }));
      },
      // Nothing is to be waited for any more.
      done: () => !this.invalid() && this.sending.forgive(),
    });
  }

  protected removePhoto(index: number): void {
    this.draft.update((draft) => ({ ...draft, photos: draft.photos.toSpliced(index, 1) }));
    this.sending.forgive();
  }

  protected send(): void {
    const { text, photos } = this.draft();
    const words = text.trim();
    if (!words) {
      this.invalid.set(true);
      this.sending.refuse(msg('Scrivi prima la risposta, poi inviala.'));
      this.field().nativeElement.focus();
      return;
    }
    if (this.sending.what() === 'photo') {
      this.sending.refuse(msg('Aspetta che la foto finisca di caricarsi.'));
      return;
    }
    const body = { text: words, ...(photos.length && { attachmentUrls: [...photos] }) };
    this.sending.send(this.projects.answerQuestion(this.token(), this.artistSlug(), body), {
      what: 'answer',
      task: msg('mandare la risposta'),
      fallback: msg('Non siamo riusciti a inviare la risposta. Riprova.'),
      stored: () => {
        // What was typed meanwhile is still to be said, in the conversation.
        this.leaveToConversation(this.draft().text.replace(text, '').trim());
      },
      done: (reply) => this.answered.emit(reply),
      failed: (error) => {
        // The server keeps no photo for long that was never sent. It doesn't say which one is gone.
        if (errorCode(error) === 'IMAGE_UNKNOWN') this.draft.update((draft) => ({ ...draft, photos: [] }));
        if (errorCode(error) !== 'STATE_CHANGED') return;
        // The artist has gone on without it: this field disappears, and with it what it would say.
        this.leaveToConversation(this.draft().text.trim());
        const conversation = `/app/progetti/${this.token()}/${this.artistSlug()}`;
        this.missed.tellOf({ task: msg('mandare la risposta') }, error, conversation);
      },
    });
  }

  private leaveToConversation(text: string): void {
    this.words.forget(this.name());
    const message = draftName({ token: this.token(), artist: this.artistSlug() });
    if (text) this.words.keep(message, [this.words.get(message), text].filter(Boolean).join(' '));
  }
}
