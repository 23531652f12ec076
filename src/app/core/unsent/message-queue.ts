import { ErrorHandler, Injectable, inject, signal } from '@angular/core';
import { type Observable, Subject, firstValueFrom } from 'rxjs';
import type { Thread, ThreadItem, ThreadMessageBody, ThreadQuery } from '../../../../contract/threads.ts';
import { msg, translate } from '../../domain/translate.ts';
import { ThreadsApi } from '../api/threads-api.ts';
import { STORAGE_KEYS } from '../device/storage.ts';
import { GlobalErrors } from '../frame/global-errors.ts';
import {
  errorBody,
  errorCode,
  httpStatus,
  isMissingError,
  isNoResponseError,
  lazyErrorText,
  responseTimeout,
} from '../http/http.ts';
import { UnloadQueue } from '../http/unload-queue.ts';
import { MediaApi } from '../pictures/media-api.ts';
import { RefetchTrigger } from '../server-state/refetch-trigger.ts';
import { AuthService } from '../session/auth.ts';
import type { UnsentRecord } from '../session/unsent-storage.ts';
import { DraftStorage } from './draft-storage.ts';
import {
  conversationKey,
  type ConversationRef,
  draftKey,
  isIn,
  type NewMessage,
  type UnsentMessage,
  UnsentMessages,
} from './unsent-messages.ts';

/** A message that can't be sent. Its text is back in the input field, unless the conversation is closed. */
export interface RefusedMessage extends UnsentMessage {
  /** Null if the conversation no longer accepts messages. */
  readonly reason: (() => string) | null;
}

/** A message that has left the queue. */
export interface SentMessage {
  readonly message: UnsentMessage;
  /** The message as the server has stored it. Absent if another tab sent it, or if the response was lost. */
  readonly item?: ThreadItem;
}

const RESPONSE_TIMEOUT_MS = 30_000;
/**
 * Older messages are handed back to their writer instead of being sent late: "I'll be ten minutes late" is no
 * use an hour later.
 */
const MAX_MESSAGE_AGE_MS = 60 * 60_000;
/** HTTP statuses after which a retry would fail in the same way. */
const REFUSALS = [400, 403, 404, 409, 413];
const NOT_SENT = msg('Non siamo riusciti a inviare il messaggio.');
const GIVEN_BACK = msg('Un messaggio non è partito: il testo ti aspetta nella conversazione.');
const PICTURE_GONE = msg('Una foto non è partita e non c’è più: sceglila di nuovo nella conversazione.');

const pageOf = (conversation: ConversationRef): string =>
  'request' in conversation
    ? `/artista/richieste/${conversation.request}/conversazione`
    : `/app/progetti/${conversation.token}/${conversation.artist}`;

/**
 * Sends the messages of all conversations, in order, even after the user has left the page. Messages are
 * stored on the device until the server has them. Those that can't be sent within an hour go back into the
 * input field.
 */
@Injectable({ providedIn: 'root' })
export class MessageQueue {
  private readonly auth = inject(AuthService);
  private readonly faults = inject(ErrorHandler);
  private readonly media = inject(MediaApi);
  private readonly globalErrors = inject(GlobalErrors);
  private readonly refetch = inject(RefetchTrigger);
  private readonly threads = inject(ThreadsApi);
  private readonly drafts = inject(DraftStorage);

  private readonly unsent = new UnsentMessages();
  private readonly refusals = signal<readonly RefusedMessage[]>([]);
  private readonly departures = new Subject<SentMessage>();
  /** Names of the conversations whose messages are being sent. */
  private readonly running = new Set<string>();

  readonly sent: Observable<SentMessage> = this.departures.asObservable();

  constructor() {
    this.unsent.goneElsewhere.subscribe((message) => this.departures.next({ message }));
    inject(UnloadQueue).add(() => {
      const lost = this.unsent.onlyHere().filter(({ needsPicture }) => !needsPicture);
      for (const message of lost) this.post(message).subscribe({ error: () => undefined });
    });
    this.auth.events.subscribe((event) => {
      const user = this.auth.user();
      const isForgotten = this.unsent.areForgotten();
      const isTheirs = ({ owner }: UnsentRecord) =>
        !isForgotten && (!user || owner === null || owner === user.id);
      this.unsent.readAnew(isTheirs);
      this.refusals.update((refusals) => refusals.filter(isTheirs));
      if (event === 'signed-in') this.resume();
    });
  }

  /** Returns the unsent messages of a conversation, oldest first. */
  in(conversation: ConversationRef): UnsentMessage[] {
    return this.unsent.in(conversation);
  }

  refusedIn(conversation: ConversationRef): RefusedMessage[] {
    return this.refusals().filter(isIn(conversation));
  }

  picturesOf(message: UnsentMessage): readonly string[] {
    return this.unsent.picturesOf(message);
  }

  add(to: ConversationRef, message: Omit<NewMessage, 'to' | 'owner'>): void {
    this.unsent.add({ ...message, to, owner: this.auth.user()?.id ?? null });
    this.retry(to);
  }

  retry(conversation: ConversationRef): void {
    this.unsent.update(isIn(conversation), { hasFailed: false });
    void this.sendAll(conversation);
  }

  /** Sends messages that an earlier page has left in the queue. Failed ones wait until the user retries. */
  resume(): void {
    for (const { to } of this.unsent.all()) void this.sendAll(to);
  }

  /** Removes queued messages that turned out to have been delivered although their request got no response. */
  settle(ids: ReadonlySet<string>): void {
    const settled = this.unsent.all().filter(({ id }) => ids.has(id));
    if (!settled.length) return;
    this.unsent.remove(settled);
    for (const { to } of settled) void this.sendAll(to);
  }

  /** Removes the refused messages of a conversation, once the writer has seen the reason. */
  forgetRefused(conversation: ConversationRef): void {
    this.refusedIn(conversation).forEach((refusal) => this.unsent.releasePicture(refusal));
    const isHere = isIn(conversation);
    this.refusals.update((refusals) => refusals.filter((refusal) => !isHere(refusal)));
  }

  // Sending

  private async sendAll(conversation: ConversationRef): Promise<void> {
    const name = conversationKey(conversation);
    if (this.running.has(name) || !this.in(conversation).length) return;
    this.running.add(name);
    await alone(`${STORAGE_KEYS.messages}/${name}`, async () => {
      this.unsent.readAnew();
      let goesOn = await this.giveBackLate(conversation);
      for (let next = this.next(conversation); next && goesOn; next = this.next(conversation)) {
        goesOn = await this.send(next);
      }
      this.running.delete(name);
    });
  }

  /**
   * Returns the next message to send. Null if there is none, or if the oldest has failed and waits for a
   * retry.
   */
  private next(conversation: ConversationRef): UnsentMessage | null {
    const first = this.in(conversation).at(0);
    return first && !first.hasFailed ? first : null;
  }

  /** Sends one message. Resolves to true if the next one can be sent. */
  private async send(message: UnsentMessage): Promise<boolean> {
    try {
      const attachments = await this.uploaded(message);
      // Another tab has sent it in the meantime.
      if (!this.unsent.isWaiting(message)) return true;
      const item = await firstValueFrom(
        this.post({ ...message, attachments }).pipe(responseTimeout(RESPONSE_TIMEOUT_MS)),
      );
      this.unsent.remove([message]);
      this.departures.next({ message, item: { ...item, clientMessageId: message.id } });
      return true;
    } catch (error) {
      // A closing page aborts its requests. Pause, so that the code below doesn't run on such a page: the
      // message must stay in the queue for the next one.
      await new Promise((resolve) => setTimeout(resolve));
      // The message was delivered, and only the response was lost.
      if (!this.unsent.isWaiting(message) || (await this.hasArrived(message, error))) return true;
      const status = httpStatus(error) ?? 0;
      // The session has expired. The queue continues after the next sign-in.
      if (status === 401) return false;
      const isRefused = REFUSALS.includes(status) && (errorBody(error) !== null || status === 413);
      if (isRefused) this.refuse(message, error);
      else this.fail(message, error);
      return isRefused;
    }
  }

  private async uploaded(message: UnsentMessage): Promise<readonly string[]> {
    const file = this.unsent.fileOf(message);
    if (!file || message.attachments.length) return message.attachments;
    const { url } = await firstValueFrom(this.media.upload(file, 'attachment'));
    this.unsent.update(({ id }) => id === message.id, { attachments: [url], needsPicture: false });
    return [url];
  }

  private post({ id, to, text, attachments }: UnsentMessage): Observable<ThreadItem> {
    const body: ThreadMessageBody = {
      text,
      clientMessageId: id,
      ...(attachments.length && { attachmentUrls: [...attachments] }),
    };
    return 'request' in to
      ? this.threads.postArtistMessage(to.request, body)
      : this.threads.postClientMessage(to.token, to.artist, body);
  }

  private fail({ id, to }: UnsentMessage, error: unknown): void {
    if (httpStatus(error) === null) this.faults.handleError(error);
    this.unsent.update((message) => message.id === id, { hasFailed: true });
    if (this.isElsewhere(to))
      this.globalErrors.report({ task: msg('inviare il messaggio') }, error, pageOf(to));
  }

  private refuse(message: UnsentMessage, error: unknown): void {
    const isClosed = errorCode(error) === 'CONVERSATION_CLOSED' || isMissingError(error);
    this.giveUp([message], isClosed ? null : lazyErrorText(error, NOT_SENT, this.faults));
    if (isClosed) this.refetch.next();
  }

  private async hasArrived(message: UnsentMessage, error: unknown): Promise<boolean> {
    if (!isNoResponseError(error)) return false;
    const found = await this.readSince(message.to, message.writtenAt).catch(() => null);
    if (found?.ids.has(message.id)) this.noteArrived([message]);
    return !this.unsent.isWaiting(message);
  }

  /** Removes messages that were delivered although their request got no response. */
  private noteArrived(messages: readonly UnsentMessage[]): void {
    this.unsent.remove(messages);
    for (const message of messages) this.departures.next({ message });
  }

  /**
   * Hands messages back to their writer if they are too old, or if their image is gone. Those that turn out
   * to have been delivered are only removed from the queue. Resolves to true if the remaining ones can be
   * sent.
   */
  private async giveBackLate(conversation: ConversationRef): Promise<boolean> {
    const late: UnsentMessage[] = [];
    for (const message of this.in(conversation)) {
      const isTimely = Date.now() - message.writtenAt < MAX_MESSAGE_AGE_MS;
      if (!(isTimely && (await this.unsent.findPicture(message)))) late.push(message);
    }
    if (!late.length) return true;
    try {
      const { ids, closed } = await this.readSince(conversation, late[0].writtenAt);
      const [arrived, left] = [true, false].map((isIn) => late.filter(({ id }) => ids.has(id) === isIn));
      this.noteArrived(arrived);
      const hadPicture = left.some(({ attachments, needsPicture }) => needsPicture || attachments.length);
      const reason = hadPicture ? PICTURE_GONE : GIVEN_BACK;
      if (left.length) this.giveUp(left, closed ? null : () => translate(reason));
      return true;
    } catch (error) {
      const isGone = isMissingError(error);
      if (isGone) this.giveUp(late, null);
      // It isn't known yet whether they were delivered.
      else if (httpStatus(error) !== 401 && !late[0].hasFailed) this.fail(late[0], error);
      return isGone;
    }
  }

  /** Loads the client ids of the messages sent after `since`, and whether the conversation is closed. */
  private async readSince(conversation: ConversationRef, since: number) {
    const ids = new Set<string | undefined>();
    let page: Thread;
    let before: string | undefined;
    do {
      page = await firstValueFrom(
        this.read(conversation, { before }).pipe(responseTimeout(RESPONSE_TIMEOUT_MS)),
      );
      page.items.forEach(({ clientMessageId }) => ids.add(clientMessageId));
      before = page.items.at(0)?.id;
    } while (page.hasMore && Date.parse(page.items[0].createdAt) > since);
    return { ids, closed: page.closed };
  }

  private read(conversation: ConversationRef, query: ThreadQuery): Observable<Thread> {
    return 'request' in conversation
      ? this.threads.artistThread(conversation.request, query)
      : this.threads.clientThread(conversation.token, conversation.artist, query);
  }

  /**
   * Removes messages from the queue and shows the reason. Their text goes back into the input field. Without
   * a reason, the conversation is closed: the messages stay visible in it instead.
   */
  private giveUp(messages: readonly UnsentMessage[], reason: (() => string) | null): void {
    const [{ to }] = messages;
    const refused = messages.map((message) => ({ ...message, text: reason ? '' : message.text, reason }));
    // Show the reason only once.
    this.refusals.update((refusals) => [...refusals, ...(reason ? refused.slice(-1) : refused)]);
    this.unsent.takeOut(messages);
    if (reason) {
      this.giveBack(messages);
      messages.slice(0, -1).forEach((message) => this.unsent.releasePicture(message));
    }
    if (this.isElsewhere(to)) this.globalErrors.show(reason ?? (() => translate(NOT_SENT)), pageOf(to));
  }

  /** Puts the text back into the input field, before anything typed since. */
  private giveBack(messages: readonly UnsentMessage[]): void {
    const name = draftKey(messages[0].to);
    const typed = messages.map((message) => message.typed).filter(Boolean);
    if (typed.length)
      this.drafts.keep(name, [...typed, this.drafts.get<string>(name)].filter(Boolean).join(' '));
  }

  private isElsewhere(conversation: ConversationRef): boolean {
    return this.globalErrors.url().split('?')[0] !== pageOf(conversation);
  }
}

/**
 * Runs `work` in one tab at a time, so that messages typed in several tabs are sent in order. Waits for the
 * lock only for a limited time, because a tab that the browser has suspended may hold it.
 */
async function alone(name: string, work: () => Promise<void>): Promise<void> {
  if (!navigator.locks) return work();
  let hasBegun = false;
  const begin = () => {
    hasBegun = true;
    return work();
  };
  await navigator.locks
    .request(name, { signal: AbortSignal.timeout(RESPONSE_TIMEOUT_MS) }, begin)
    .catch(() => (hasBegun ? undefined : work()));
}
