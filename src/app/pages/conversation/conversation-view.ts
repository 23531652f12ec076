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
import { InPageHistory } from '../../core/navigation/in-page-history.ts';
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
import { ACCEPTED_IMAGE_TYPES } from '../../domain/pictures/image-files.ts';
import { ConversationScroll } from './conversation-scroll.ts';
import type { Conversation } from './conversation.ts';
import { type OpenedAttachment, ThreadMessage } from './thread-message.ts';
import type { TimelineEntry } from './timeline.ts';

/** A kind of image to attach. Its label becomes the message if the user has typed none. */
export interface AttachOption {
  readonly id: string;
  /** Italian source text, translated when shown. */
  readonly label: string;
}

/** The last message counts as visible if it starts at least this far above the composer. */
const REVEAL_MARGIN_PX = 24;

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
  /** Name of the other person. */
  readonly name = input.required<string>();
  readonly project = input('');
  /** Path of the project's page. */
  readonly projectPath = input.required<string>();
  /** Shown instead of the composer if the conversation is closed. */
  readonly closedText = input<string | null>(null);
  readonly placeholder = input.required<string>();
  readonly attachOptions = input.required<readonly AttachOption[]>();
  /** Italian source texts, translated when shown. */
  readonly quickReplies = input<readonly string[]>([]);
  /** Label of the back button that is shown if the conversation doesn't exist. */
  readonly backLabel = input.required<string>();
  /** Focuses the composer when the conversation opens. */
  readonly writing = input(false, { transform: booleanAttribute });
  /** Whether images open in the page's own viewer. */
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
    new InPageHistory();
    const isReady = computed(() => this.conversation().resource.state() === 'ready');
    // The page's main heading is the other person's name, so the frame's title mustn't be a heading.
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
    // Allow the same file to be picked again.
    picker.value = '';
    if (file) this.conversation().sendPicture(file, translate(this.attachLabel));
  }

  /**
   * Scrolls to the end if the last message isn't visible. Otherwise the conversation stays at its beginning.
   */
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
