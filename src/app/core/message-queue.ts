import { DOCUMENT, ErrorHandler, Injectable, inject, signal } from '@angular/core';
import { type Observable, Subject, firstValueFrom } from 'rxjs';
import type { ThreadItem, ThreadMessageBody } from '../../../contract/threads.ts';
import { msg, translate } from '../domain/translate.ts';
import { MediaApi } from './api/media-api.ts';
import { ThreadsApi } from './api/threads-api.ts';
import { makeClientMessageId } from './client-message-id.ts';
import { errorBody, errorCode, givenUpAfter, httpStatus, isMissingError, wordedFailure } from './http.ts';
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
  readonly file: File;
  /** The address of the local file. */
  readonly preview: string;
}

const ANSWER_MS = 30_000;
const UPLOAD_MS = 5 * 60_000;
/** The server's own answers after which another try would end the same way. */
const REFUSALS = [400, 403, 404, 409, 413];
const NOT_SENT = msg('Non siamo riusciti a inviare il messaggio.');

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
 * device, where all tabs share it. A picture is only in its own tab until it is uploaded.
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

  readonly sent: Observable<SentMessage> = this.departures.asObservable();

  constructor() {
    const window = inject(DOCUMENT).defaultView;
    window?.addEventListener('storage', ({ key }) => {
      if (key === STORAGE_KEYS.messages) this.followOtherTabs();
    });
    window?.addEventListener('pagehide', ({ persisted }) => {
      // The picture goes with the page, the words needn't. Each comes before those that are there already.
      if (!persisted) this.messages().filter(this.isOnlyHere).reverse().forEach(this.giveBack);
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
    if (file) this.pictures.set(id, { file, preview: URL.createObjectURL(file) });
    const owner = this.auth.user()?.id ?? null;
    this.change((messages) => {
      const writtenAt = Math.max(Date.now(), after + 1, (messages.at(-1)?.writtenAt ?? 0) + 1);
      return [...messages, { id, to, owner, writtenAt, typed, text, attachments: [] }];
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
    if (this.running.has(name) || !this.next(place)) return;
    this.running.add(name);
    await alone(`${STORAGE_KEYS.messages}/${name}`, async () => {
      this.messages.set(this.reread());
      for (let next = this.next(place); next; next = this.next(place)) {
        if (!(await this.send(next))) break;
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
      const { id, to, text } = message;
      const attachments = await this.uploaded(message);
      const body = {
        text,
        clientMessageId: id,
        ...(attachments.length && { attachmentUrls: [...attachments] }),
      };
      const item = await firstValueFrom(this.post(to, body).pipe(givenUpAfter(ANSWER_MS)));
      this.remove([message]);
      this.departures.next({ message, item: { ...item, clientMessageId: id } });
      return true;
    } catch (error) {
      // A page that is being closed breaks off what it sends, and comes no further: the next one goes on with it.
      await new Promise((resolve) => setTimeout(resolve));
      // Found in the conversation meanwhile: only the answer was lost.
      if (!this.messages().some(({ id }) => id === message.id)) return true;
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
    const { id, attachments } = message;
    const picture = this.pictures.get(id);
    if (!picture || attachments.length) return attachments;
    const upload = this.media.upload(picture.file, 'attachment').pipe(givenUpAfter(UPLOAD_MS));
    const { url } = await firstValueFrom(upload);
    this.change((messages) =>
      messages.map((other) => (other.id === id ? { ...other, attachments: [url] } : other)),
    );
    return [url];
  }

  private post(to: ConversationPlace, body: ThreadMessageBody): Observable<ThreadItem> {
    return 'request' in to
      ? this.threads.postArtistMessage(to.request, body)
      : this.threads.postClientMessage(to.token, to.artist, body);
  }

  private fail({ id, to }: UnsentMessage, error: unknown): void {
    if (httpStatus(error) === null) this.faults.handleError(error);
    this.change((messages) =>
      messages.map((message) => (message.id === id ? { ...message, hasFailed: true } : message)),
    );
    this.tellElsewhere(to, () => translate(NOT_SENT));
  }

  private refuse(message: UnsentMessage, error: unknown): void {
    const isClosed = errorCode(error) === 'CONVERSATION_CLOSED' || isMissingError(error);
    const reason = isClosed ? null : wordedFailure(error, NOT_SENT, this.faults);
    const text = isClosed ? message.text : '';
    this.refusals.update((refusals) => [...refusals, { ...message, text, reason }]);
    this.change((messages) => messages.filter(({ id }) => id !== message.id));
    if (isClosed) this.outdated.next();
    else this.giveBack(message);
    this.tellElsewhere(message.to, reason ?? (() => translate(NOT_SENT)));
  }

  private readonly giveBack = ({ to, typed }: UnsentMessage): void => {
    const name = draftName(to);
    const words = [typed, this.words.get<string>(name)].filter(Boolean).join(' ');
    if (typed) this.words.keep(name, words);
  };

  private tellElsewhere(place: ConversationPlace, text: () => string): void {
    const page = pageOf(place);
    if (this.missed.here().split('?')[0] !== page) this.missed.tell(text, page);
  }

  // What waits

  private remove(sent: readonly UnsentMessage[]): void {
    const ids = sent.map(({ id }) => id);
    this.change((messages) => messages.filter(({ id }) => !ids.includes(id)));
    ids.forEach((id) => this.releasePicture(id));
  }

  private releasePicture(id: string): void {
    const picture = this.pictures.get(id);
    if (picture) URL.revokeObjectURL(picture.preview);
    this.pictures.delete(id);
  }

  private change(next: (messages: readonly UnsentMessage[]) => UnsentMessage[]): void {
    const messages = next(this.reread());
    this.messages.set(messages);
    const shared = messages.filter((message) => !this.isOnlyHere(message));
    this.storage.setJson(STORAGE_KEYS.messages, shared);
  }

  /** With what other tabs have written or sent meanwhile. Blocked storage knows of nothing. */
  private reread(shared = this.onDevice()): UnsentMessage[] {
    const here = this.messages();
    const own = shared ? here.filter(this.isOnlyHere) : here;
    return [...(shared ?? []), ...own].sort((a, b) => a.writtenAt - b.writtenAt);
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

  private readonly isOnlyHere = ({ id, attachments }: UnsentMessage): boolean =>
    this.pictures.has(id) && !attachments.length;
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
