import {
  Component,
  DestroyRef,
  booleanAttribute,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import type { ArtistRequestDetail } from '../../../../../contract/requests.ts';
import type { AskPreset } from '../../../../../contract/shared.ts';
import { ArtistApi } from '../../../core/api/artist-api.ts';
import { errorText } from '../../../core/http.ts';
import { ASK_PRESETS, askPresetText } from '../../../domain/request-answers.ts';
import { translate } from '../../../domain/translate.ts';
import { OptionList, OptionRow } from '../../../ui/option-list.ts';
import { Sheet, SheetContent, SheetTitle } from '../../../ui/sheet.ts';
import { TextArea } from '../../../ui/text-input.ts';
import { Tr } from '../../../ui/tr.ts';
import { SendButton } from '../send-button.ts';

const DEFAULT_ASK_PRESET: AskPreset = 'ZONE_PHOTO';

/** Asks the client for a detail, in words that stand there already. */
@Component({
  selector: 'vl-ask-sheet',
  imports: [OptionList, OptionRow, SendButton, Sheet, SheetContent, SheetTitle, TextArea, Tr],
  template: `
    <vl-sheet [open]="open()" (closed)="close()">
      <ng-template vlSheetContent>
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
            vl-textarea
            h="80"
            maxlength="400"
            [placeholder]="'Scrivi la domanda' | tr"
            [attr.aria-label]="'La domanda' | tr"
            [invalid]="empty()"
            [value]="text()"
            (input)="type($event)"
          ></textarea>
          <vl-send-button
            [failure]="'La domanda non è partita' | tr"
            [error]="error()"
            [busy]="busy()"
            (send)="send()"
          >
            {{ 'Invia la domanda' | tr }}
          </vl-send-button>
        </div>
      </ng-template>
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
  readonly open = input(false, { transform: booleanAttribute });
  readonly request = input<ArtistRequestDetail | null>(null);
  readonly sent = output<ArtistRequestDetail>();
  readonly closed = output();

  private readonly api = inject(ArtistApi);
  private readonly destroyRef = inject(DestroyRef);

  protected readonly presets = ASK_PRESETS;
  protected readonly preset = signal(DEFAULT_ASK_PRESET);
  protected readonly text = signal('');
  protected readonly busy = signal(false);
  protected readonly error = signal<string | null>(null);
  /** There was nothing to send. */
  protected readonly empty = signal(false);

  constructor() {
    effect(() => {
      if (this.open()) untracked(() => this.startAfresh());
    });
  }

  protected choose(preset: AskPreset): void {
    this.preset.set(preset);
    this.write(askPresetText(preset));
  }

  protected type(event: Event): void {
    this.write((event.target as HTMLTextAreaElement).value);
  }

  protected close(): void {
    if (!this.busy()) this.closed.emit();
  }

  protected send(): void {
    const id = this.request()?.id;
    if (!id || this.busy()) return;
    const question = this.text().trim();
    this.empty.set(!question);
    if (!question) {
      this.error.set(translate('Scrivi la domanda: il cliente la riceve così com’è.'));
      return;
    }
    this.busy.set(true);
    this.error.set(null);
    this.api
      .askDetail(id, { question, preset: this.preset() })
      .pipe(takeUntilDestroyed(this.destroyRef))
      .subscribe({
        next: (detail) => {
          this.busy.set(false);
          this.sent.emit(detail);
        },
        error: (error: unknown) => {
          this.busy.set(false);
          const fallback = translate('Non siamo riusciti a mandarla. Controlla la connessione e riprova.');
          this.error.set(errorText(error, fallback));
        },
      });
  }

  private write(text: string): void {
    this.text.set(text);
    if (!this.empty()) return;
    this.empty.set(false);
    this.error.set(null);
  }

  private startAfresh(): void {
    this.choose(DEFAULT_ASK_PRESET);
    this.empty.set(false);
    this.error.set(null);
    this.busy.set(false);
  }
}
