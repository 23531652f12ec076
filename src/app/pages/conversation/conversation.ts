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
import { givenUpAfter } from '../../core/http.ts';
import { keepFresh } from '../../core/keep-fresh.ts';
import { keptWords } from '../../core/kept-words.ts';
import { MessageQueue } from '../../core/message-queue.ts';
import { Reading } from '../../core/reading.ts';
import { Sending } from '../../core/sending.ts';
import { type ConversationPlace, type UnsentMessage, draftName, isIn } from '../../core/unsent-messages.ts';
import { msg } from '../../domain/translate.ts';
import { ConversationScroll } from './conversation-scroll.ts';
import { mergeThreadItems } from './merge-thread-items.ts';
import type { Delivery, TimelineContext, TimelineEntry } from './timeline.ts';

/** One side's way to a conversation. */
export interface ConversationSource {
  readonly place: ConversationPlace;
  thread(query: ThreadQuery): Observable<Thread>;
  /** Of the project's tattoo. */
  sizeCm(): Observable<number | null>;
}

export const CLOSED_TEXT = msg('Questa conversazione è chiusa.');
const POLL_MS = 15_000;
/** Whoever hasn't touched the page for so long may have left it open. */
const ATTENTION_MS = 2 * 60_000;
const SIGNS_OF_LIFE = ['pointermove', 'pointerdown', 'wheel', 'keydown', 'visibilitychange'];
/** Else one question without an answer would hold up all that come after it. */
const ANSWER_MS = 30_000;
const LOAD_FAILED_TEXT = msg(
  'Non siamo riusciti a caricare la conversazione. Controlla la connessione e riprova.',
);

/** What is read and written in one conversation, kept up to date. Created while its page is being created. */
export class Conversation {
  private readonly source: () => ConversationSource;
  private readonly life = inject(DestroyRef);
  private readonly queue = inject(MessageQueue);
  private readonly scroll = inject(ConversationScroll);

  private touchedAt = Date.now();
  private readonly place = computed(() => this.source().place);
  /** What is being written. */
  readonly draft: WritableSignal<string> = keptWords(
    () => draftName(this.place()),
    () => '',
  );
  readonly thread = signal<Thread | null>(null);
  readonly items = signal<readonly ThreadItem[]>([]);
  readonly sizeCm = signal<number | null>(null);
  readonly hasMore = signal(false);
  /** The newest messages, which join those that are held. */
  readonly reading = new Reading(
    () =>
      this.source()
        .thread(this.isUnattended() ? { unattended: true } : {})
        .pipe(
          givenUpAfter(ANSWER_MS),
          tap((thread) => this.take(thread)),
        ),
    LOAD_FAILED_TEXT,
  );
  readonly older = new Sending();
  /** Sent by another tab, and not read here yet. */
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
    // What says that a message hasn't left takes room from those below it.
    const hasFailed = computed(() => this.queue.in(this.place()).some((message) => message.hasFailed));
    effect(() => {
      if (hasFailed() && untracked(this.thread) && this.scroll.nearEnd()) this.scroll.toEnd();
    });
    const document = inject(DOCUMENT);
    merge(...SIGNS_OF_LIFE.map((sign) => fromEvent(document, sign, { passive: true })))
      .pipe(
        // A screen that goes dark by itself changes what is visible, too.
        filter(() => document.visibilityState !== 'hidden'),
        takeUntilDestroyed(),
      )
      .subscribe(() => {
        const isBack = this.isUnattended();
        this.touchedAt = Date.now();
        // What came meanwhile is in sight, and read from now on.
        if (isBack) this.refresh();
      });
    keepFresh(() => {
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

  /** The rows in the words of the side that reads them, with the own messages that haven't arrived. */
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

  /** Asks for what is new; never twice at once. */
  refresh(): void {
    const { reading } = this;
    if (reading.state() === 'ready' && !reading.busy()) reading.refresh();
  }

  loadMore(): void {
    const oldest = this.items().at(0);
    if (!oldest) return;
    this.older.send(this.source().thread({ before: oldest.id }), {
      task: null,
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
    const typed = this.draft().trim();
    if (typed) this.write(typed, typed);
  }

  /** What is typed goes along with the picture; without it the picture is called `label`. */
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
   * What is on its way stands at the end, where it will arrive. What has failed stays where it was written, and so does
   * what was refused.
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

  private replaceWith(thread: Thread): void {
    this.thread.set(thread);
    this.items.set(thread.items);
    this.hasMore.set(thread.hasMore);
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
      // More has come than one page holds: what lies between would never be seen.
      this.replaceWith(thread);
    } else {
      this.thread.set(thread);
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
    this.reading.refresh();
  }
}
