import {
  DestroyRef,
  ErrorHandler,
  type WritableSignal,
  computed,
  effect,
  inject,
  signal,
  untracked,
} from '@angular/core';
import { type Observable, firstValueFrom, tap } from 'rxjs';
import type { Thread, ThreadItem, ThreadMessageBody, ThreadQuery } from '../../../../contract/threads.ts';
import { MediaApi } from '../../core/api/media-api.ts';
import { errorCode, httpStatus, wordedFailure } from '../../core/http.ts';
import { keepFresh } from '../../core/keep-fresh.ts';
import { Reading } from '../../core/reading.ts';
import { Sending } from '../../core/sending.ts';
import { msg } from '../../domain/translate.ts';
import { makeClientMessageId } from './client-message-id.ts';
import { ConversationScroll } from './conversation-scroll.ts';
import { mergeThreadItems } from './merge-thread-items.ts';
import { MessageDrafts } from './message-drafts.ts';
import { type TimelineContext, type TimelineEntry, pendingMessageEntry } from './timeline.ts';

/** An own message from the moment it is sent until the server has stored it. */
export interface OutgoingMessage {
  /** The same for every try, so that the message arrives once. */
  readonly id: string;
  readonly text: string;
  /** Addresses of uploaded pictures. */
  readonly attachments: readonly string[];
  readonly file?: File;
  /** A local address of the file, to be released. */
  readonly preview?: string;
}

/** One side's way to a conversation. */
export interface ConversationSource {
  /** Tells it from every other conversation. */
  readonly key: string;
  thread(query: ThreadQuery): Observable<Thread>;
  post(body: ThreadMessageBody): Observable<ThreadItem>;
  /** Of the project's tattoo. */
  sizeCm(): Observable<number | null>;
}

export const CLOSED_TEXT = msg('Questa conversazione è chiusa.');
const POLL_MS = 15_000;
const LOAD_FAILED_TEXT = msg(
  'Non siamo riusciti a caricare la conversazione. Controlla la connessione e riprova.',
);

/** What is read and written in one conversation, kept up to date. Created while its page is being created. */
export class Conversation {
  private readonly source: () => ConversationSource;
  private readonly drafts = inject(MessageDrafts);
  private readonly faults = inject(ErrorHandler);
  private readonly life = inject(DestroyRef);
  private readonly media = inject(MediaApi);
  private readonly scroll = inject(ConversationScroll);

  private readonly kept = computed(() => this.drafts.of(this.source().key));
  readonly thread = signal<Thread | null>(null);
  readonly items = signal<readonly ThreadItem[]>([]);
  readonly sizeCm = signal<number | null>(null);
  readonly hasMore = signal(false);
  /** The newest messages, which join those that are held. */
  readonly reading = new Reading(
    () =>
      this.source()
        .thread({})
        .pipe(tap((thread) => this.take(thread))),
    LOAD_FAILED_TEXT,
  );
  readonly older = new Sending();
  readonly outgoing = signal<readonly OutgoingMessage[]>([]);
  /** Own messages keep the row in which they were sent: whoever hears the page is told of them once. */
  private readonly rowOf = new Map<string, string>();
  /** The message whose sending failed last. */
  readonly failed = signal<OutgoingMessage | null>(null);
  private readonly refusal = signal<(() => string) | null>(null);
  /** What the server said when it refused a message. */
  readonly closedNote = computed(() => this.refusal()?.() ?? null);
  readonly closed = computed(() => this.closedNote() !== null || !!this.thread()?.closed);
  readonly canSend = computed(() => this.draft().trim() !== '');

  constructor(source: () => ConversationSource) {
    this.source = source;
    effect(() => {
      const size = source().sizeCm();
      untracked(() => void this.readSize(size));
    });
    keepFresh(() => this.refresh(), POLL_MS);
    this.life.onDestroy(() => {
      for (const message of [...this.outgoing(), this.failed()]) release(message);
    });
  }

  get draft(): WritableSignal<string> {
    return this.kept().text;
  }

  /** The rows in the words of the side that reads them, with the own messages that are still on their way. */
  entries(
    buildTimeline: (items: readonly ThreadItem[], context: TimelineContext) => TimelineEntry[],
  ): TimelineEntry[] {
    const project = this.thread()?.project;
    if (!project) return [];
    const { zones, styles } = project;
    return [
      ...buildTimeline(this.items(), { zones, styles, sizeCm: this.sizeCm() }).map((entry) => ({
        ...entry,
        id: this.rowOf.get(entry.id) ?? entry.id,
      })),
      ...this.outgoing().map(({ id, text, preview, attachments }) =>
        pendingMessageEntry(id, text, preview ? [preview] : attachments, Date.now()),
      ),
    ];
  }

  /** Asks for what is new; never twice at once, and not while an own message is on its way. */
  refresh(): void {
    const { reading } = this;
    if (reading.state() === 'ready' && !reading.busy() && !this.outgoing().length) reading.refresh();
  }

  loadMore(): void {
    const oldest = this.items().at(0);
    if (!oldest) return;
    this.older.send(this.source().thread({ before: oldest.id }), {
      fallback: LOAD_FAILED_TEXT,
      done: (page) => {
        // Newer ones have taken the place of all that was held: these would leave a hole.
        if (this.items().at(0)?.id !== oldest.id) return;
        const known = new Set(this.items().map(({ id }) => id));
        const older = page.items.filter(({ id }) => !known.has(id));
        this.scroll.keepPlace(() => {
          this.items.update((items) => [...older, ...items]);
          this.hasMore.set(page.hasMore);
        });
      },
    });
  }

  /** A ready sentence joins what is typed already. */
  add(sentence: string): void {
    const typed = this.draft().trim();
    if (!typed.includes(sentence)) this.draft.set(typed ? `${typed} ${sentence}` : sentence);
  }

  send(): void {
    const text = this.draft().trim();
    if (!text || this.closed()) return;
    this.draft.set('');
    this.sendNew({ id: makeClientMessageId(), text, attachments: [] });
  }

  /** What is typed goes along with the picture; without it the picture is called `label`. */
  sendPicture(file: File, label: string): void {
    if (this.closed()) return;
    const text = this.draft().trim() || label;
    this.draft.set('');
    const preview = URL.createObjectURL(file);
    this.sendNew({ id: makeClientMessageId(), text, attachments: [], file, preview });
  }

  retry(): void {
    const message = this.failed();
    if (!message) return;
    this.failed.set(null);
    if (this.draft().trim() === message.text) this.draft.set('');
    void this.deliver(message);
  }

  private async readSize(size: Observable<number | null>): Promise<void> {
    this.sizeCm.set(await firstValueFrom(size).catch(() => null));
  }

  private replaceWith(thread: Thread): void {
    this.thread.set(thread);
    this.items.set(thread.items);
    this.hasMore.set(thread.hasMore);
  }

  private take(thread: Thread): void {
    if (!this.thread()) {
      this.replaceWith(thread);
      return;
    }
    const held = this.items();
    const [first] = thread.items;
    const wasNearEnd = this.scroll.nearEnd();
    if (first && !held.some(({ id }) => id === first.id)) {
      // More has come than one page holds: what lies between would never be seen.
      this.replaceWith(thread);
    } else {
      this.thread.set(thread);
      const merged = mergeThreadItems(held, thread.items);
      if (merged.length === held.length) return;
      this.items.set(merged);
    }
    if (wasNearEnd) this.scrollToEnd();
  }

  private sendNew(message: OutgoingMessage): void {
    this.discardFailed();
    void this.deliver(message);
  }

  private async deliver(message: OutgoingMessage): Promise<void> {
    this.outgoing.update((messages) => [...messages.filter(({ id }) => id !== message.id), message]);
    this.scrollToEnd();
    let sent = message;
    try {
      if (message.file && !message.attachments.length) {
        const { url } = await firstValueFrom(this.media.upload(message.file, 'attachment'));
        sent = { ...message, attachments: [url] };
      }
      this.store(message, await this.post(sent));
      this.refresh();
    } catch (error) {
      if (errorCode(error) === 'CONVERSATION_CLOSED') {
        this.dropOutgoing(message);
        this.refusal.set(wordedFailure(error, CLOSED_TEXT, this.faults));
      } else {
        if (httpStatus(error) === null) this.faults.handleError(error);
        this.fail(sent);
      }
    }
  }

  private post({ id, text, attachments }: OutgoingMessage): Promise<ThreadItem> {
    const attachmentUrls = attachments.length ? { attachmentUrls: [...attachments] } : {};
    return firstValueFrom(this.source().post({ text, clientMessageId: id, ...attachmentUrls }));
  }

  private store(message: OutgoingMessage, item: ThreadItem): void {
    this.rowOf.set(item.id, message.id);
    this.dropOutgoing(message);
    this.items.update((items) => (items.some(({ id }) => id === item.id) ? items : [...items, item]));
    this.scrollToEnd();
  }

  private fail(message: OutgoingMessage): void {
    this.discardFailed();
    this.outgoing.update((messages) => messages.filter(({ id }) => id !== message.id));
    this.failed.set(message);
    if (!message.file && !this.canSend()) this.draft.set(message.text);
  }

  private dropOutgoing(message: OutgoingMessage): void {
    this.outgoing.update((messages) => messages.filter(({ id }) => id !== message.id));
    release(message);
  }

  private discardFailed(): void {
    release(this.failed());
    this.failed.set(null);
  }

  private scrollToEnd(): void {
    if (!this.life.destroyed) this.scroll.toEnd();
  }
}

function release(message: OutgoingMessage | null): void {
  if (message?.preview) URL.revokeObjectURL(message.preview);
}
