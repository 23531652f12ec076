import { Component, computed, inject, input, output, signal } from '@angular/core';
import { QUESTION_MAX } from '../../../../../contract/limits.ts';
import type { ArtistRequestDetail } from '../../../../../contract/requests.ts';
import type { AskPreset } from '../../../../../contract/shared.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { Mutation } from '../../../core/server-state/mutation.ts';
import { type DraftKey, DraftStorage, savedDraft } from '../../../core/unsent/draft-storage.ts';
import { ASK_PRESETS, askPresetText, sentQuestion } from '../../../domain/requests/request-answers.ts';
import { formatShortName } from '../../../domain/short-texts.ts';
import { msg } from '../../../domain/translate.ts';
import { OptionList, OptionRow } from '../../../ui/option-list.ts';
import { SendButton } from '../../../ui/send-button.ts';
import { Sheet, SheetTitle } from '../../../ui/sheet.ts';
import { TextArea } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { ArtistRequestsStore } from '../artist-requests-store.ts';
import { answerErrorText } from '../request-status.ts';

const DEFAULT_ASK_PRESET: AskPreset = 'ZONE_PHOTO';

/** Sheet for asking the client a question, with ready-made texts to choose from. */
@Component({
  selector: 'vl-ask-sheet',
  imports: [OptionList, OptionRow, SendButton, Sheet, SheetTitle, TextArea, Tr],
  template: `
    <vl-sheet (closed)="close()">
      <vl-sheet-title>{{ 'Chiedi un dettaglio' | tr }}</vl-sheet-title>
      <div class="body">
        <vl-option-list [label]="'Cosa chiedi' | tr">
          @for (option of presets; track option.id) {
            <button vl-option-row [selected]="option.id === preset()" (click)="choose(option.id)">
              {{ option.label | tr }}
            </button>
          }
        </vl-option-list>
        <textarea
          #question
          vl-textarea
          h="80"
          [attr.maxlength]="longest"
          [placeholder]="'Scrivi la domanda' | tr"
          [attr.aria-label]="'La domanda' | tr"
          [invalid]="empty()"
          [value]="text()"
          (input)="write({ text: question.value })"
        ></textarea>
        <vl-send-button
          [failure]="sending.heading('La domanda non è partita' | tr)"
          [error]="error()"
          [busy]="sending.busy()"
          (send)="send()"
        >
          {{ 'Invia la domanda' | tr }}
        </vl-send-button>
      </div>
    </vl-sheet>
  `,
  styles: `
    .body {
      display: flex;
      flex-direction: column;
      gap: 12px;
    }
  `,
})
export class AskSheet {
  readonly request = input.required<ArtistRequestDetail>();
  readonly sent = output<ArtistRequestDetail>();
  readonly closed = output();

  protected readonly longest = QUESTION_MAX;

  private readonly api = inject(ArtistApi);
  private readonly store = inject(ArtistRequestsStore);
  private readonly drafts = inject(DraftStorage);

  private readonly draftKey = (): DraftKey => `question/${this.request().id}`;
  private readonly draft = savedDraft(this.draftKey, () => ({
    preset: DEFAULT_ASK_PRESET,
    text: askPresetText(DEFAULT_ASK_PRESET),
  }));
  protected readonly presets = ASK_PRESETS;
  protected readonly preset = computed(() => this.draft().preset);
  protected readonly text = computed(() => this.draft().text);
  protected readonly sending = new Mutation();
  protected readonly error = computed(() => answerErrorText(this.request(), this.sending.error()));
  /** True after an attempt to send an empty question. */
  protected readonly empty = signal(false);

  protected choose(preset: AskPreset): void {
    this.write({ preset, text: askPresetText(preset) });
  }

  protected close(): void {
    if (!this.sending.busy()) this.closed.emit();
  }

  protected send(): void {
    if (this.sending.busy()) return;
    const question = sentQuestion(this.text().trim());
    this.empty.set(!question);
    if (!question) {
      this.sending.setError(msg('Scrivi la domanda: il cliente la riceve così com’è.'));
      return;
    }
    this.sending.send(this.api.askDetail(this.request().id, { question, preset: this.preset() }), {
      task: msg('mandare la domanda a {name}'),
      values: { name: formatShortName(this.request().client) },
      fallback: msg('Non siamo riusciti a mandarla. Controlla la connessione e riprova.'),
      stored: () => {
        this.drafts.forget(this.draftKey());
        this.store.invalidate();
      },
      done: (detail) => this.sent.emit(detail),
    });
  }

  protected write(change: { readonly preset?: AskPreset; readonly text: string }): void {
    this.draft.update((draft) => ({ ...draft, ...change }));
    if (!this.empty()) return;
    this.empty.set(false);
    this.sending.clearError();
  }
}
