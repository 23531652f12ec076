import { ErrorHandler, Injectable, inject, signal } from '@angular/core';
import { type Observable, Subject, firstValueFrom } from 'rxjs';
import type { Thread, ThreadItem, ThreadMessageBody, ThreadQuery } from '../../../contract/threads.ts';
import { msg, translate } from '../domain/translate.ts';
import { MediaApi } from './api/media-api.ts';
import { ThreadsApi } from './api/threads-api.ts';
import { ClosingPage } from './closing-page.ts';
import {
  errorBody,
  errorCode,
  givenUpAfter,
  httpStatus,
  isMissingError,
  isUnansweredError,
  wordedFailure,
} from './http.ts';
import { KeptWords } from './kept-words.ts';
import { MissedFailures } from './missed-failures.ts';
import { Outdated } from './outdated.ts';
import { AuthService } from './session/auth.ts';
import type { Written } from './session/written.ts';
import { STORAGE_KEYS } from './storage.ts';
import {
  type ConversationPlace,
  draftName,
  isIn,
  nameOf,
  type NewMessage,
  type UnsentMessage,
  UnsentMessages,
} from './unsent-messages.ts';

/** A message that would never be taken. What was typed in it is back in the field, unless nobody can write there. */
export interface RefusedMessage extends UnsentMessage {
  /** Null: the conversation takes no more messages at all. */
  readonly reason: (() => string) | null;
}

/** A message that has left the queue. */
export interface SentMessage {
  readonly message: UnsentMessage;
  /** As it is stored; only the tab that has sent it knows. */
  readonly item?: ThreadItem;
}

const ANSWER_MS = 30_000;
/** "I'll be ten minutes late" is true for so long. */
const TIMELY_MS = 60 * 60_000;
/** The server's own answers after which another try would end the same way. */
const REFUSALS = [400, 403, 404, 409, 413];
const NOT_SENT = msg('Non siamo riusciti a inviare il messaggio.');
const GIVEN_BACK = msg('Un messaggio non è partito: il testo ti aspetta nella conversazione.');
const PICTURE_GONE = msg('Una foto non è partita e non c’è più: sceglila di nuovo nella conversazione.');

const pageOf = (place: ConversationPlace): string =>
  'request' in place
    ? `/artista/richieste/${place.request}/conversazione`
    : `/app/progetti/${place.token}/${place.artist}`;

/**
 * Sends what people write in conversations: in order, whatever becomes of the page. What hasn't left within the hour goes
 * back to its writer, who decides anew.
 */
@Injectable({ providedIn: 'root' })
export class MessageQueue {
  private readonly auth = inject(AuthService);
  private readonly faults = inject(ErrorHandler);
  private readonly media = inject(MediaApi);
  private readonly missed = inject(MissedFailures);
  private readonly outdated = inject(Outdated);
  private readonly threads = inject(ThreadsApi);
  private readonly words = inject(KeptWords);

  private readonly unsent = new UnsentMessages();
  private readonly refusals = signal<readonly RefusedMessage[]>([]);
  private readonly departures = new Subject<SentMessage>();
  /** The conversations in which something is being sent. */
  private readonly running = new Set<string>();

  readonly sent: Observable<SentMessage> = this.departures.asObservable();

  constructor() {
    this.unsent.goneElsewhere.subscribe((message) => this.departures.next({ message }));
    inject(ClosingPage).add(() => {
      const lost = this.unsent.onlyHere().filter(({ needsPicture }) => !needsPicture);
      for (const message of lost) this.post(message).subscribe({ error: () => undefined });
    });
    this.auth.events.subscribe((event) => {
      const user = this.auth.user();
      const isForgotten = this.unsent.areForgotten();
      const isTheirs = ({ owner }: Written) => !isForgotten && (!user || owner === null || owner === user.id);
      this.unsent.readAnew(isTheirs);
      this.refusals.update((refusals) => refusals.filter(isTheirs));
      if (event === 'signed-in') this.resume();
    });
  }

  /** The oldest first. */
  in(place: ConversationPlace): UnsentMessage[] {
    return this.unsent.in(place);
  }

  refusedIn(place: ConversationPlace): RefusedMessage[] {
    return this.refusals().filter(isIn(place));
  }

  picturesOf(message: UnsentMessage): readonly string[] {
    return this.unsent.picturesOf(message);
  }

  add(to: ConversationPlace, message: Omit<NewMessage, 'to' | 'owner'>): void {
    this.unsent.add({ ...message, to, owner: this.auth.user()?.id ?? null });
    this.retry(to);
  }

  retry(place: ConversationPlace): void {
    this.unsent.update(isIn(place), { hasFailed: false });
    void this.sendAll(place);
  }

  /** Goes on with what nobody is sending any more. What has failed waits for its writer. */
  resume(): void {
    for (const { to } of this.unsent.all()) void this.sendAll(to);
  }

  /** These are in the conversation, although no answer said so. */
  settle(ids: ReadonlySet<string>): void {
    const settled = this.unsent.all().filter(({ id }) => ids.has(id));
    if (!settled.length) return;
    this.unsent.remove(settled);
    for (const { to } of settled) void this.sendAll(to);
  }

  /** The writer has read why they were refused. */
  forgetRefused(place: ConversationPlace): void {
    this.refusedIn(place).forEach((refusal) => this.unsent.releasePicture(refusal));
    const isHere = isIn(place);
    this.refusals.update((refusals) => refusals.filter((refusal) => !isHere(refusal)));
  }

  // Sending

  private async sendAll(place: ConversationPlace): Promise<void> {
    const name = nameOf(place);
    if (this.running.has(name) || !this.in(place).length) return;
    this.running.add(name);
    await alone(`${STORAGE_KEYS.messages}/${name}`, async () => {
      this.unsent.readAnew();
      let goesOn = await this.giveBackLate(place);
      for (let next = this.next(place); next && goesOn; next = this.next(place)) {
        goesOn = await this.send(next);
      }
      this.running.delete(name);
    });
  }

  /** Nothing while the oldest waits for another try. */
  private next(place: ConversationPlace): UnsentMessage | null {
    const first = this.in(place).at(0);
    return first && !first.hasFailed ? first : null;
  }

  /** Whether the next one may go. */
  private async send(message: UnsentMessage): Promise<boolean> {
    try {
      const attachments = await this.uploaded(message);
      // Another tab has taken it over meanwhile.
      if (!this.unsent.isWaiting(message)) return true;
      const item = await firstValueFrom(this.post({ ...message, attachments }).pipe(givenUpAfter(ANSWER_MS)));
      this.unsent.remove([message]);
      this.departures.next({ message, item: { ...item, clientMessageId: message.id } });
      return true;
    } catch (error) {
      // A page that is being closed breaks off what it sends, and comes no further: the next one goes on with it.
      await new Promise((resolve) => setTimeout(resolve));
      // Found in the conversation: only the answer was lost.
      if (!this.unsent.isWaiting(message) || (await this.hasArrived(message, error))) return true;
      const status = httpStatus(error) ?? 0;
      // The session has ended: it goes on with the next one.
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
    if (this.isElsewhere(to)) this.missed.tellOf({ task: msg('inviare il messaggio') }, error, pageOf(to));
  }

  private refuse(message: UnsentMessage, error: unknown): void {
    const isClosed = errorCode(error) === 'CONVERSATION_CLOSED' || isMissingError(error);
    this.giveUp([message], isClosed ? null : wordedFailure(error, NOT_SENT, this.faults));
    if (isClosed) this.outdated.next();
  }

  private async hasArrived(message: UnsentMessage, error: unknown): Promise<boolean> {
    if (!isUnansweredError(error)) return false;
    const found = await this.readSince(message.to, message.writtenAt).catch(() => null);
    if (found?.ids.has(message.id)) this.noteArrived([message]);
    return !this.unsent.isWaiting(message);
  }

  /** They are in the conversation, although no answer said so. */
  private noteArrived(messages: readonly UnsentMessage[]): void {
    this.unsent.remove(messages);
    for (const message of messages) this.departures.next({ message });
  }

  /**
   * What was meant for another hour, or has lost its picture, isn't sent by itself. What has arrived stays there.
   * Answers whether the others may go.
   */
  private async giveBackLate(place: ConversationPlace): Promise<boolean> {
    const late: UnsentMessage[] = [];
    for (const message of this.in(place)) {
      const isTimely = Date.now() - message.writtenAt < TIMELY_MS;
      if (!(isTimely && (await this.unsent.findPicture(message)))) late.push(message);
    }
    if (!late.length) return true;
    try {
      const { ids, closed } = await this.readSince(place, late[0].writtenAt);
      const [arrived, left] = [true, false].map((isIn) => late.filter(({ id }) => ids.has(id) === isIn));
      this.noteArrived(arrived);
      const hadPicture = left.some(({ attachments, needsPicture }) => needsPicture || attachments.length);
      const reason = hadPicture ? PICTURE_GONE : GIVEN_BACK;
      if (left.length) this.giveUp(left, closed ? null : () => translate(reason));
      return true;
    } catch (error) {
      const isGone = isMissingError(error);
      if (isGone) this.giveUp(late, null);
      // Nobody knows yet whether they have arrived.
      else if (httpStatus(error) !== 401 && !late[0].hasFailed) this.fail(late[0], error);
      return isGone;
    }
  }

  /** What the conversation has held since then. */
  private async readSince(place: ConversationPlace, since: number) {
    const ids = new Set<string | undefined>();
    let page: Thread;
    let before: string | undefined;
    do {
      page = await firstValueFrom(this.read(place, { before }).pipe(givenUpAfter(ANSWER_MS)));
      page.items.forEach(({ clientMessageId }) => ids.add(clientMessageId));
      before = page.items.at(0)?.id;
    } while (page.hasMore && Date.parse(page.items[0].createdAt) > since);
    return { ids, closed: page.closed };
  }

  private read(place: ConversationPlace, query: ThreadQuery): Observable<Thread> {
    return 'request' in place
      ? this.threads.artistThread(place.request, query)
      : this.threads.clientThread(place.token, place.artist, query);
  }

  /** Without a reason, nobody can write there any more: the words stay in sight instead of going back to the field. */
  private giveUp(messages: readonly UnsentMessage[], reason: (() => string) | null): void {
    const [{ to }] = messages;
    const refused = messages.map((message) => ({ ...message, text: reason ? '' : message.text, reason }));
    // One says it for all.
    this.refusals.update((refusals) => [...refusals, ...(reason ? refused.slice(-1) : refused)]);
    this.unsent.takeOut(messages);
    if (reason) {
      this.giveBack(messages);
      messages.slice(0, -1).forEach((message) => this.unsent.releasePicture(message));
    }
    if (this.isElsewhere(to)) this.missed.tell(reason ?? (() => translate(NOT_SENT)), pageOf(to));
  }

  /** They come before what has been typed since. */
  private giveBack(messages: readonly UnsentMessage[]): void {
    const name = draftName(messages[0].to);
    const typed = messages.map((message) => message.typed).filter(Boolean);
    if (typed.length)
      this.words.keep(name, [...typed, this.words.get<string>(name)].filter(Boolean).join(' '));
  }

  private isElsewhere(place: ConversationPlace): boolean {
    return this.missed.here().split('?')[0] !== pageOf(place);
  }
}

/**
 * One tab at a time, so that what was written in several leaves in order. One that the browser has stopped doesn't hold
 * up the others for long.
 */
async function alone(name: string, work: () => Promise<void>): Promise<void> {
  if (!navigator.locks) return work();
  let hasBegun = false;
  const begin = () => {
    hasBegun = true;
    return work();
  };
  await navigator.locks
    .request(name, { signal: AbortSignal.timeout(ANSWER_MS) }, begin)
    .catch(() => (hasBegun ? undefined : work()));
}
