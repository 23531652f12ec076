import {
  Component,
  ElementRef,
  afterRenderEffect,
  booleanAttribute,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
  viewChildren,
} from '@angular/core';
import { RouterLink } from '@angular/router';
import { MESSAGE_MAX } from '../../../../contract/limits.ts';
import { BackNavigationService } from '../../core/navigation/back-navigation.ts';
import { HeaderTitleService } from '../../core/navigation/header-title.ts';
import { ScrollService } from '../../core/navigation/scroll.ts';
import { UndoHistory } from '../../core/navigation/undo-history.ts';
import { msg, translate } from '../../domain/translate.ts';
import { Button } from '../../ui/button.ts';
import { ChipStrip } from '../../ui/chip-strip.ts';
import { Chip } from '../../ui/chip.ts';
import { EmptyState } from '../../ui/empty-state.ts';
import { IconButton } from '../../ui/icon-button.ts';
import { LoadingRow } from '../../ui/loading-row.ts';
import { OptionRow } from '../../ui/option-list.ts';
import { Sheet, SheetTitle } from '../../ui/sheet.ts';
import { StickyBar } from '../../ui/sticky-bar.ts';
import { TextInput } from '../../ui/text-input.ts';
import { Tr } from '../../ui/tr.ts';
import { ACCEPTED_IMAGE_TYPES } from '../../domain/image-files.ts';
import { ConversationScroll } from './conversation-scroll.ts';
import type { Conversation } from './conversation.ts';
import { type OpenedAttachment, ThreadMessage } from './thread-message.ts';
import type { TimelineEntry } from './timeline.ts';

/** What a picture can be; it names a message that has no other text. */
export interface AttachOption {
  readonly id: string;
  /** Italian source text. */
  readonly label: string;
}

/** How far above the composer the last row must begin to be in sight. */
const REVEAL_MARGIN_PX = 24;

/** A conversation on screen, with the bar in which one writes. */
@Component({
  selector: 'vl-conversation',
  imports: [
    Button,
    Chip,
    ChipStrip,
    EmptyState,
    IconButton,
    LoadingRow,
    OptionRow,
    RouterLink,
    Sheet,
    SheetTitle,
    StickyBar,
    TextInput,
    ThreadMessage,
    Tr,
  ],
  templateUrl: './conversation-view.html',
  styleUrl: './conversation-view.css',
})
export class ConversationView {
  readonly conversation = input.required<Conversation>();
  readonly entries = input.required<readonly TimelineEntry[]>();
  /** Who is on the other side. */
  readonly name = input.required<string>();
  readonly project = input('');
  /** Where the project is, with all that can be done about it. */
  readonly projectPath = input.required<string>();
  /** Stands in place of the composer. */
  readonly closedText = input<string | null>(null);
  readonly placeholder = input.required<string>();
  readonly attachOptions = input.required<readonly AttachOption[]>();
  /** Italian source texts. */
  readonly quickReplies = input<readonly string[]>([]);
  /** Where the back button of a conversation that can't be shown leads. */
  readonly backLabel = input.required<string>();
  /** The composer has the focus from the start. */
  readonly writing = input(false, { transform: booleanAttribute });
  /** Pictures open in the page's own viewer. */
  readonly viewer = input(false, { transform: booleanAttribute });
  readonly openAttachment = output<OpenedAttachment>();

  protected readonly back = inject(BackNavigationService);
  private readonly header = inject(HeaderTitleService);
  private readonly scroll = inject(ScrollService);
  private readonly conversationScroll = inject(ConversationScroll);

  private readonly rows = viewChildren<ThreadMessage, ElementRef<HTMLElement>>(ThreadMessage, {
    read: ElementRef,
  });
  private readonly bar = viewChild<string, ElementRef<HTMLElement>>('bar', { read: ElementRef });
  private readonly field = viewChild<ElementRef<HTMLInputElement>>('field');
  private readonly picker = viewChild.required<ElementRef<HTMLInputElement>>('picker');

  protected readonly choosing = signal(false);
  protected readonly accepted = ACCEPTED_IMAGE_TYPES;
  protected readonly longest = MESSAGE_MAX;
  private attachLabel: string = msg('Foto');

  constructor() {
    new UndoHistory();
    const isReady = computed(() => this.conversation().reading.state() === 'ready');
    // The name of the other side is the page's main heading.
    effect(() => this.header.setHeadingLevel(isReady() ? 'div' : null));
    afterRenderEffect((onCleanup) => {
      if (!isReady()) return;
      untracked(() => this.revealLatest());
      onCleanup(this.conversationScroll.followKeyboard());
    });
  }

  protected attach({ label }: AttachOption): void {
    this.attachLabel = label;
    this.choosing.set(false);
    this.picker().nativeElement.click();
  }

  protected pickFile(): void {
    const picker = this.picker().nativeElement;
    const file = picker.files?.[0];
    // So that the same file can be picked again.
    picker.value = '';
    if (file) this.conversation().sendPicture(file, translate(this.attachLabel));
  }

  /** A short conversation stays at its beginning; of a longer one, the end is what matters. */
  private revealLatest(): void {
    const container = this.scroll.container();
    const last = this.rows().at(-1)?.nativeElement;
    const bar = this.bar()?.nativeElement;
    if (container && last && bar) {
      const line = bar.getBoundingClientRect().top - REVEAL_MARGIN_PX;
      if (last.getBoundingClientRect().top > line) container.scrollTop = container.scrollHeight;
    }
    if (this.writing()) this.field()?.nativeElement.focus({ preventScroll: true });
  }
}
