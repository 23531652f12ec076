import { DOCUMENT, ErrorHandler, Injectable, inject, signal } from '@angular/core';
import { type Observable, Subject, firstValueFrom } from 'rxjs';
import type { Thread, ThreadItem, ThreadMessageBody, ThreadQuery } from '../../../contract/threads.ts';
import { msg, translate } from '../domain/translate.ts';
import { MediaApi } from './api/media-api.ts';
import { ThreadsApi } from './api/threads-api.ts';
import { makeClientMessageId } from './client-message-id.ts';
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
import { keptPictures } from './kept-pictures.ts';
import { KeptWords, type WordsName } from './kept-words.ts';
import { MissedFailures } from './missed-failures.ts';
import { Outdated } from './outdated.ts';
import { AuthService } from './session/auth.ts';
import { type Written, writtenHere } from './session/written.ts';
import { STORAGE_KEYS, StorageService } from './storage.ts';

/** A conversation, as the side that writes in it names it. */
export type ConversationPlace =
  { readonly token: string; readonly artist: string } | { readonly request: string };

interface NewMessage {
  /** What somebody typed; empty when `text` only names the picture. */
  readonly typed: string;
  readonly text: string;
  readonly file?: File;
  /** When the newest item was written that the writer has seen: no message is older than what it follows. */
  readonly after: number;
}

/** An own message until the server has stored it. */
export interface UnsentMessage extends Written, Pick<NewMessage, 'typed' | 'text'> {
  /** The same for every try, so that the message arrives once. */
  readonly id: string;
  readonly to: ConversationPlace;
  readonly writtenAt: number;
  /** Addresses of uploaded pictures. */
  readonly attachments: readonly string[];
  /** Its picture is still to be uploaded. */
  readonly needsPicture?: boolean;
  /** The last try came to nothing: this one, and those behind it, wait for the next. */
  readonly hasFailed?: boolean;
}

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

interface Picture {
  readonly file: Blob;
  /** The address of the local file. */
  readonly preview: string;
}

const ANSWER_MS = 30_000;
const UPLOAD_MS = 5 * 60_000;
/** "I'll be ten minutes late" is true for so long. */
const TIMELY_MS = 60 * 60_000;
/** The server's own answers after which another try would end the same way. */
const REFUSALS = [400, 403, 404, 409, 413];
const NOT_SENT = msg('Non siamo riusciti a inviare il messaggio.');
const GIVEN_BACK = msg('Un messaggio non è partito: il testo ti aspetta nella conversazione.');
const PICTURE_GONE = msg('Una foto non è partita e non c’è più: sceglila di nuovo nella conversazione.');

const nameOf = (place: ConversationPlace): string =>
  'request' in place ? place.request : `${place.token}/${place.artist}`;

const pageOf = (place: ConversationPlace): string =>
  'request' in place
    ? `/artista/richieste/${place.request}/conversazione`
    : `/app/progetti/${place.token}/${place.artist}`;

/** Under which name `KeptWords` holds what is typed in a conversation. */
export const draftName = (place: ConversationPlace): WordsName => `message/${nameOf(place)}`;

export const isIn = (place: ConversationPlace) => {
  const name = nameOf(place);
  return ({ to }: UnsentMessage) => nameOf(to) === name;
};

/**
 * What people write in conversations, until it has arrived: in order, whatever becomes of the page. It waits on the
 * device, where all tabs share it. What hasn't left within the hour goes back to its writer, who decides anew.
 */
@Injectable({ providedIn: 'root' })
export class MessageQueue {
  private readonly auth = inject(AuthService);
  private readonly faults = inject(ErrorHandler);
  private readonly media = inject(MediaApi);
  private readonly missed = inject(MissedFailures);
  private readonly outdated = inject(Outdated);
  private readonly storage = inject(StorageService);
  private readonly threads = inject(ThreadsApi);
  private readonly words = inject(KeptWords);

  private readonly pictures = new Map<string, Picture>();
  private readonly messages = signal<readonly UnsentMessage[]>(this.onDevice() ?? []);
  private readonly refusals = signal<readonly RefusedMessage[]>([]);
  private readonly departures = new Subject<SentMessage>();
  /** The conversations in which something is being sent. */
  private readonly running = new Set<string>();
  /** Those that a full device had no room for, as they stand here. */
  private unkept: ReadonlySet<string> = new Set();

  readonly sent: Observable<SentMessage> = this.departures.asObservable();

  constructor() {
    const window = inject(DOCUMENT).defaultView;
    window?.addEventListener('storage', ({ key }) => {
      if (key === STORAGE_KEYS.messages) this.followOtherTabs();
    });
    inject(ClosingPage).add(() => {
      const lost = this.messages().filter(({ id, needsPicture }) => this.unkept.has(id) && !needsPicture);
      for (const message of lost) this.post(message).subscribe({ error: () => undefined });
    });
    this.auth.events.subscribe((event) => {
      const user = this.auth.user();
      const isForgotten = this.onDevice() === null;
      const isTheirs = ({ owner }: Written) => !isForgotten && (!user || owner === null || owner === user.id);
      this.messages.set(this.reread().filter(isTheirs));
      this.refusals.update((refusals) => refusals.filter(isTheirs));
      if (event === 'signed-in') this.resume();
    });
  }

  /** The oldest first. */
  in(place: ConversationPlace): UnsentMessage[] {
    return this.messages().filter(isIn(place));
  }

  refusedIn(place: ConversationPlace): RefusedMessage[] {
    return this.refusals().filter(isIn(place));
  }

  picturesOf({ id, attachments }: UnsentMessage): readonly string[] {
    const picture = this.pictures.get(id);
    return picture ? [picture.preview] : attachments;
  }

  add(to: ConversationPlace, { typed, text, file, after }: NewMessage): void {
    const id = makeClientMessageId();
    if (file) {
      this.showPicture(id, file);
      void keptPictures.keep(id, file);
    }
    const owner = this.auth.user()?.id ?? null;
    this.change((messages) => {
      const writtenAt = Math.max(Date.now(), after + 1, (messages.at(-1)?.writtenAt ?? 0) + 1);
      const message = { id, to, owner, writtenAt, typed, text, attachments: [] };
      return [...messages, file ? { ...message, needsPicture: true } : message];
    });
    this.retry(to);
  }

  retry(place: ConversationPlace): void {
    const isHere = isIn(place);
    this.change((messages) =>
      messages.map((message) => (isHere(message) ? { ...message, hasFailed: false } : message)),
    );
    void this.sendAll(place);
  }

  /** Goes on with what nobody is sending any more. What has failed waits for its writer. */
  resume(): void {
    for (const { to } of this.messages()) void this.sendAll(to);
  }

  /** These are in the conversation, although no answer said so. */
  settle(ids: ReadonlySet<string>): void {
    const settled = this.messages().filter(({ id }) => ids.has(id));
    if (!settled.length) return;
    this.remove(settled);
    for (const { to } of settled) void this.sendAll(to);
  }

  /** The writer has read why they were refused. */
  forgetRefused(place: ConversationPlace): void {
    this.refusedIn(place).forEach(({ id }) => this.releasePicture(id));
    const isHere = isIn(place);
    this.refusals.update((refusals) => refusals.filter((refusal) => !isHere(refusal)));
  }

  // Sending

  private async sendAll(place: ConversationPlace): Promise<void> {
    const name = nameOf(place);
    if (this.running.has(name) || !this.in(place).length) return;
    this.running.add(name);
    await alone(`${STORAGE_KEYS.messages}/${name}`, async () => {
      this.messages.set(this.reread());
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
      if (!this.isWaiting(message)) return true;
      const item = await firstValueFrom(this.post({ ...message, attachments }).pipe(givenUpAfter(ANSWER_MS)));
      this.remove([message]);
      this.departures.next({ message, item: { ...item, clientMessageId: message.id } });
      return true;
    } catch (error) {
      // A page that is being closed breaks off what it sends, and comes no further: the next one goes on with it.
      await new Promise((resolve) => setTimeout(resolve));
      // Found in the conversation: only the answer was lost.
      if (!this.isWaiting(message) || (await this.hasArrived(message, error))) return true;
      const status = httpStatus(error) ?? 0;
      // The session has ended: it goes on with the next one.
      if (status === 401) return false;
      const isRefused = REFUSALS.includes(status) && (errorBody(error) !== null || status === 413);
      if (isRefused) this.refuse(message, error);
      else this.fail(message, error);
      return isRefused;
    }
  }

  private isWaiting({ id }: UnsentMessage): boolean {
    return this.messages().some((message) => message.id === id);
  }

  private async uploaded({ id, attachments }: UnsentMessage): Promise<readonly string[]> {
    const picture = this.pictures.get(id);
    if (!picture || attachments.length) return attachments;
    const upload = this.media.upload(picture.file, 'attachment').pipe(givenUpAfter(UPLOAD_MS));
    const { url } = await firstValueFrom(upload);
    this.change((messages) =>
      messages.map((other) =>
        other.id === id ? { ...other, attachments: [url], needsPicture: false } : other,
      ),
    );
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
    this.change((messages) =>
      messages.map((message) => (message.id === id ? { ...message, hasFailed: true } : message)),
    );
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
    return !this.isWaiting(message);
  }

  /** They are in the conversation, although no answer said so. */
  private noteArrived(messages: readonly UnsentMessage[]): void {
    this.remove(messages);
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
      if (!(isTimely && (await this.findPicture(message)))) late.push(message);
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
    this.change((others) => others.filter(({ id }) => !messages.some((message) => message.id === id)));
    if (reason) {
      this.giveBack(messages);
      messages.slice(0, -1).forEach(({ id }) => this.releasePicture(id));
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

  // What waits

  private remove(sent: readonly UnsentMessage[]): void {
    const ids = sent.map(({ id }) => id);
    this.change((messages) => messages.filter(({ id }) => !ids.includes(id)));
    ids.forEach((id) => this.releasePicture(id));
  }

  private showPicture(id: string, file: Blob): void {
    this.pictures.set(id, { file, preview: URL.createObjectURL(file) });
    this.messages.update((messages) => [...messages]);
  }

  /** Whether it has one, if it needs one. */
  private async findPicture({ id, needsPicture }: UnsentMessage): Promise<boolean> {
    if (!needsPicture || this.pictures.has(id)) return true;
    const kept = await keptPictures.get(id);
    if (kept) this.showPicture(id, kept);
    return kept !== null;
  }

  private releasePicture(id: string): void {
    const picture = this.pictures.get(id);
    if (picture) URL.revokeObjectURL(picture.preview);
    this.pictures.delete(id);
    void keptPictures.drop(id);
  }

  private change(next: (messages: readonly UnsentMessage[]) => UnsentMessage[]): void {
    const before = new Set(this.onDevice()?.map(({ id }) => id));
    const messages = next(this.reread());
    this.messages.set(messages);
    // A full device still has room for what it held before.
    if (!this.keep(messages)) this.keep(messages.filter(({ id }) => before.has(id)));
  }

  /** Whether the device had room for them all. */
  private keep(messages: readonly UnsentMessage[]): boolean {
    this.storage.setJson(STORAGE_KEYS.messages, messages);
    const kept = new Set(this.onDevice()?.map((message) => JSON.stringify(message)));
    const unkept = this.messages().filter((message) => !kept.has(JSON.stringify(message)));
    this.unkept = new Set(unkept.map(({ id }) => id));
    return unkept.length === 0;
  }

  /** With what other tabs have written or sent meanwhile. Blocked storage knows of nothing. */
  private reread(shared = this.onDevice()): UnsentMessage[] {
    const here = this.messages();
    const own = shared ? here.filter(({ id }) => this.unkept.has(id)) : here;
    const others = (shared ?? []).filter(({ id }) => !own.some((message) => message.id === id));
    return [...others, ...own].sort((a, b) => a.writtenAt - b.writtenAt);
  }

  private followOtherTabs(): void {
    const before = this.messages();
    this.messages.set(this.reread(this.onDevice() ?? []));
    const left = new Set(this.messages().map(({ id }) => id));
    for (const message of before) if (!left.has(message.id)) this.departures.next({ message });
  }

  private onDevice(): UnsentMessage[] | null {
    return writtenHere(this.storage, STORAGE_KEYS.messages);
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
