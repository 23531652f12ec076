import {
  DOCUMENT,
  DestroyRef,
  type WritableSignal,
  computed,
  effect,
  inject,
  signal,
  untracked,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { type Observable, filter, firstValueFrom, fromEvent, merge, tap } from 'rxjs';
import type { Thread, ThreadItem, ThreadQuery } from '../../../../contract/threads.ts';
import { responseTimeout } from '../../core/http/http.ts';
import { Mutation } from '../../core/server-state/mutation.ts';
import { pollWhileVisible } from '../../core/server-state/polling.ts';
import { ServerResource } from '../../core/server-state/server-resource.ts';
import { savedDraft } from '../../core/unsent/draft-storage.ts';
import { MessageQueue } from '../../core/unsent/message-queue.ts';
import {
  type ConversationRef,
  type UnsentMessage,
  draftKey,
  isIn,
} from '../../core/unsent/unsent-messages.ts';
import { msg } from '../../domain/translate.ts';
import { ConversationScroll } from './conversation-scroll.ts';
import { mergeThreadItems } from './merge-thread-items.ts';
import type { Delivery, TimelineContext, TimelineEntry } from './timeline.ts';

/** Source of a conversation's messages. The client's and the artist's pages each have their own. */
export interface ConversationSource {
  readonly place: ConversationRef;
  thread(query: ThreadQuery): Observable<Thread>;
  /** Size of the project's tattoo. */
  sizeCm(): Observable<number | null>;
}

export const CLOSED_TEXT = msg('Questa conversazione è chiusa.');
const POLL_MS = 15_000;
/** After this long without input, the user may have gone away, so new messages aren't marked as read. */
const ATTENTION_MS = 2 * 60_000;
const SIGNS_OF_LIFE = ['pointermove', 'pointerdown', 'wheel', 'keydown', 'visibilitychange'];
/** Timeout for loading messages. Otherwise a request without a response would block all later ones. */
const RESPONSE_TIMEOUT_MS = 30_000;
const LOAD_FAILED_TEXT = msg(
  'Non siamo riusciti a caricare la conversazione. Controlla la connessione e riprova.',
);

/**
 * Loads and sends the messages of one conversation, and keeps it up to date.
 * Create it in an injection context.
 */
export class Conversation {
  private readonly source: () => ConversationSource;
  private readonly life = inject(DestroyRef);
  private readonly queue = inject(MessageQueue);
  private readonly scroll = inject(ConversationScroll);

  private touchedAt = Date.now();
  private readonly place = computed(() => this.source().place);
  readonly draft: WritableSignal<string> = savedDraft(
    () => draftKey(this.place()),
    () => '',
  );
  readonly items = signal<readonly ThreadItem[]>([]);
  readonly sizeCm = signal<number | null>(null);
  readonly hasMore = signal(false);
  /** Loads the newest messages, which are merged into `items`. */
  readonly resource = new ServerResource(
    () =>
      this.source()
        .thread(this.isUnattended() ? { unattended: true } : {})
        .pipe(
          responseTimeout(RESPONSE_TIMEOUT_MS),
          tap((thread) => this.take(thread)),
        ),
    LOAD_FAILED_TEXT,
  );
  readonly thread = this.resource.value;
  readonly older = new Mutation();
  /** Messages sent from another tab that aren't in `items` yet. */
  private readonly sentElsewhere = signal<readonly UnsentMessage[]>([]);
  private readonly refused = computed(() => this.queue.refusedIn(this.place()));
  readonly closed = computed(
    () => !!this.thread()?.closed || this.refused().some(({ reason }) => reason === null),
  );
  readonly canSend = computed(() => this.draft().trim() !== '');

  constructor(source: () => ConversationSource) {
    this.source = source;
    effect(() => {
      const size = source().sizeCm();
      untracked(() => void this.readSize(size));
    });
    // The error shown below an unsent message takes up space, so scroll to the end again.
    const hasFailed = computed(() => this.queue.in(this.place()).some((message) => message.hasFailed));
    effect(() => {
      if (hasFailed() && untracked(this.thread) && this.scroll.nearEnd()) this.scroll.toEnd();
    });
    const document = inject(DOCUMENT);
    merge(...SIGNS_OF_LIFE.map((sign) => fromEvent(document, sign, { passive: true })))
      .pipe(
        // `visibilitychange` also fires when the screen turns off by itself, which is no sign of activity.
        filter(() => document.visibilityState !== 'hidden'),
        takeUntilDestroyed(),
      )
      .subscribe(() => {
        const isBack = this.isUnattended();
        this.touchedAt = Date.now();
        // Messages that have arrived meanwhile are visible now. Reload them, so that the server marks them as
        // read.
        if (isBack) this.refresh();
      });
    pollWhileVisible(() => {
      this.refresh();
      this.queue.resume();
    }, POLL_MS);
    this.queue.sent
      .pipe(
        filter(({ message }) => isIn(this.place())(message)),
        takeUntilDestroyed(),
      )
      .subscribe(({ message, item }) => (item ? this.store(item) : this.readSent(message)));
    this.life.onDestroy(() => this.queue.forgetRefused(this.place()));
  }

  /** Returns the rows to show, including the user's own messages that haven't been delivered. */
  entries(
    buildTimeline: (items: readonly ThreadItem[], context: TimelineContext) => TimelineEntry[],
  ): TimelineEntry[] {
    const project = this.thread()?.project;
    if (!project) return [];
    const { zones, styles } = project;
    const { items, deliveries } = this.withUnsent();
    return buildTimeline(items, { zones, styles, sizeCm: this.sizeCm() }).map((entry) => {
      const delivery = deliveries.get(entry.id);
      return delivery ? { ...entry, delivery } : entry;
    });
  }

  private isUnattended(): boolean {
    return Date.now() - this.touchedAt > ATTENTION_MS;
  }

  /** Loads new messages, unless a request is already in flight. */
  refresh(): void {
    const { resource } = this;
    if (resource.state() === 'ready' && !resource.busy()) resource.refresh();
  }

  loadMore(): void {
    const oldest = this.items().at(0);
    if (!oldest) return;
    this.older.send(this.source().thread({ before: oldest.id }), {
      task: null,
      fallback: LOAD_FAILED_TEXT,
      done: (page) => {
        // Newer messages have replaced the whole list meanwhile. Adding these older ones would leave a gap.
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

  /** Appends a quick reply to the typed text. */
  add(sentence: string): void {
    const typed = this.draft().trim();
    if (!typed.includes(sentence)) this.draft.set(typed ? `${typed} ${sentence}` : sentence);
  }

  send(): void {
    const typed = this.draft().trim();
    if (typed) this.write(typed, typed);
  }

  /** Sends the image with the typed text as its caption, or with `label` if nothing was typed. */
  sendPicture(file: File, label: string): void {
    const typed = this.draft().trim();
    this.write(typed, typed || label, file);
  }

  retry(): void {
    this.queue.retry(this.place());
    this.scroll.toEnd();
  }

  private write(typed: string, text: string, file?: File): void {
    if (this.closed()) return;
    const after = Date.parse(this.items().at(-1)?.createdAt ?? '') || 0;
    this.queue.add(this.place(), { typed, text, file, after });
    this.draft.set('');
    this.scroll.toEnd();
  }

  private async readSize(size: Observable<number | null>): Promise<void> {
    this.sizeCm.set(await firstValueFrom(size).catch(() => null));
  }

  /**
   * Adds the user's own messages that haven't been delivered. They stay at the end while they are being sent.
   * Once one has failed, all are sorted by the time they were written. Refused messages are always sorted by
   * time.
   */
  private withUnsent(): { items: ThreadItem[]; deliveries: ReadonlyMap<string, Delivery> } {
    const deliveries = new Map<string, Delivery>();
    const asItem = (message: UnsentMessage, delivery: Delivery): ThreadItem => {
      const { id, text, writtenAt } = message;
      deliveries.set(id, delivery);
      const attachments = [...this.queue.picturesOf(message)];
      const createdAt = new Date(writtenAt).toISOString();
      return { id, kind: 'TEXT', mine: true, text, attachments, createdAt, data: null };
    };
    const held = this.items();
    const arrived = new Set(held.map(({ clientMessageId }) => clientMessageId));
    const unsent = [...this.sentElsewhere(), ...this.queue.in(this.place())].filter(
      ({ id }) => !arrived.has(id),
    );
    const hasFailed = unsent.some((message) => message.hasFailed);
    const waiting = unsent.map((message) => {
      const state = message.hasFailed ? 'failed' : hasFailed ? 'waiting' : 'sending';
      return asItem(message, { state });
    });
    const refused = this.refused().map((message) =>
      asItem(message, { state: 'refused', reason: message.reason?.() }),
    );
    const items = hasFailed
      ? mergeThreadItems(held, [...refused, ...waiting])
      : [...mergeThreadItems(held, refused), ...waiting];
    return { items, deliveries };
  }

  private replaceWith({ items, hasMore }: Thread): void {
    this.items.set(items);
    this.hasMore.set(hasMore);
  }

  private take(thread: Thread): void {
    this.join(thread);
    this.sentElsewhere.set([]);
    this.queue.settle(new Set(thread.items.map(({ clientMessageId }) => clientMessageId ?? '')));
  }

  private join(thread: Thread): void {
    if (!this.thread()) {
      this.replaceWith(thread);
      return;
    }
    const held = this.items();
    const [first] = thread.items;
    const wasNearEnd = this.scroll.nearEnd();
    if (first && !held.some(({ id }) => id === first.id)) {
      // More messages have arrived than fit into one response. Merging would leave a gap, so replace the
      // list.
      this.replaceWith(thread);
    } else {
      const merged = mergeThreadItems(held, thread.items);
      if (merged.length === held.length) return;
      this.items.set(merged);
    }
    if (wasNearEnd) this.scroll.toEnd();
  }

  private store(item: ThreadItem): void {
    this.items.update((items) => (items.some(({ id }) => id === item.id) ? items : [...items, item]));
    this.scroll.toEnd();
    this.refresh();
  }

  private readSent(message: UnsentMessage): void {
    this.sentElsewhere.update((messages) => [...messages, message]);
    this.resource.refresh();
  }
}
