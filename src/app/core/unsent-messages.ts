import { DOCUMENT, inject, signal } from '@angular/core';
import { type Observable, Subject } from 'rxjs';
import { makeClientMessageId } from './client-message-id.ts';
import { keptPictures } from './kept-pictures.ts';
import type { WordsName } from './kept-words.ts';
import { type Written, writtenHere } from './session/written.ts';
import { STORAGE_KEYS, StorageService } from './storage.ts';

/** A conversation, as the side that writes in it names it. */
export type ConversationPlace =
  { readonly token: string; readonly artist: string } | { readonly request: string };

/** An own message until the server has stored it. */
export interface UnsentMessage extends Written {
  /** The same for every try, so that the message arrives once. */
  readonly id: string;
  readonly to: ConversationPlace;
  readonly writtenAt: number;
  /** What somebody typed; empty when `text` only names the picture. */
  readonly typed: string;
  readonly text: string;
  /** Addresses of uploaded pictures. */
  readonly attachments: readonly string[];
  /** Its picture is still to be uploaded. */
  readonly needsPicture?: boolean;
  /** The last try came to nothing: this one, and those behind it, wait for the next. */
  readonly hasFailed?: boolean;
}

export interface NewMessage
  extends
    Pick<UnsentMessage, 'to' | 'owner' | 'typed' | 'text'>,
    Partial<Pick<UnsentMessage, 'attachments'>> {
  readonly file?: File;
  /** When the newest item was written that the writer has seen: no message is older than what it follows. */
  readonly after: number;
}

interface Picture {
  readonly file: Blob;
  /** The address of the local file. */
  readonly preview: string;
}

export const nameOf = (place: ConversationPlace): string =>
  'request' in place ? place.request : `${place.token}/${place.artist}`;

/** Under which name `KeptWords` holds what is typed in a conversation. */
export const draftName = (place: ConversationPlace): WordsName => `message/${nameOf(place)}`;

export const isIn = (place: ConversationPlace) => {
  const name = nameOf(place);
  return ({ to }: UnsentMessage) => nameOf(to) === name;
};

/**
 * The messages that the server doesn't have yet, with their pictures. They wait on the device, where all tabs share them.
 * Created by `MessageQueue` alone.
 */
export class UnsentMessages {
  private readonly storage = inject(StorageService);

  private readonly pictures = new Map<string, Picture>();
  private readonly messages = signal<readonly UnsentMessage[]>(this.onDevice() ?? []);
  private readonly gone = new Subject<UnsentMessage>();
  /** Those that a full device had no room for, as they stand here. */
  private unkept: ReadonlySet<string> = new Set();

  /** The oldest first. */
  readonly all = this.messages.asReadonly();
  /** Another tab has sent them, or given them back. */
  readonly goneElsewhere: Observable<UnsentMessage> = this.gone.asObservable();

  constructor() {
    inject(DOCUMENT).defaultView?.addEventListener('storage', ({ key }) => {
      if (key === STORAGE_KEYS.messages) this.followOtherTabs();
    });
  }

  in(place: ConversationPlace): UnsentMessage[] {
    return this.messages().filter(isIn(place));
  }

  isWaiting({ id }: UnsentMessage): boolean {
    return this.messages().some((message) => message.id === id);
  }

  /** What goes with this page, since the device had no room for it. */
  onlyHere(): UnsentMessage[] {
    return this.messages().filter(({ id }) => this.unkept.has(id));
  }

  /** Whoever signed out has taken everything along. */
  areForgotten(): boolean {
    return this.onDevice() === null;
  }

  // What becomes of them

  add({ to, owner, typed, text, attachments = [], file, after }: NewMessage): void {
    const id = makeClientMessageId();
    if (file) {
      this.showPicture(id, file);
      void keptPictures.keep(id, file);
    }
    this.change((messages) => {
      const writtenAt = Math.max(Date.now(), after + 1, (messages.at(-1)?.writtenAt ?? 0) + 1);
      const message = { id, to, owner, writtenAt, typed, text, attachments };
      return [...messages, file ? { ...message, needsPicture: true } : message];
    });
  }

  /** The same message with these changes, if it still waits. */
  update(which: (message: UnsentMessage) => boolean, changes: Partial<UnsentMessage>): void {
    this.change((messages) =>
      messages.map((message) => (which(message) ? { ...message, ...changes } : message)),
    );
  }

  /** Their pictures stay, until `releasePicture`. */
  takeOut(taken: readonly UnsentMessage[]): void {
    const ids = new Set(taken.map(({ id }) => id));
    this.change((messages) => messages.filter(({ id }) => !ids.has(id)));
  }

  remove(messages: readonly UnsentMessage[]): void {
    this.takeOut(messages);
    messages.forEach((message) => this.releasePicture(message));
  }

  /** With what other tabs have written or sent meanwhile. */
  readAnew(isMeant: (message: UnsentMessage) => boolean = () => true): void {
    this.messages.set(this.reread().filter(isMeant));
  }

  // Pictures

  fileOf({ id }: UnsentMessage): Blob | undefined {
    return this.pictures.get(id)?.file;
  }

  picturesOf({ id, attachments }: UnsentMessage): readonly string[] {
    const picture = this.pictures.get(id);
    return picture ? [picture.preview] : attachments;
  }

  /** Whether it has one, if it needs one. */
  async findPicture({ id, needsPicture }: UnsentMessage): Promise<boolean> {
    if (!needsPicture || this.pictures.has(id)) return true;
    const kept = await keptPictures.get(id);
    if (kept) this.showPicture(id, kept);
    return kept !== null;
  }

  releasePicture({ id }: UnsentMessage): void {
    const picture = this.pictures.get(id);
    if (picture) URL.revokeObjectURL(picture.preview);
    this.pictures.delete(id);
    void keptPictures.drop(id);
  }

  private showPicture(id: string, file: Blob): void {
    this.pictures.set(id, { file, preview: URL.createObjectURL(file) });
    this.messages.update((messages) => [...messages]);
  }

  // The device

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

  /** Blocked storage knows of nothing. */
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
    for (const message of before) if (!left.has(message.id)) this.gone.next(message);
  }

  private onDevice(): UnsentMessage[] | null {
    return writtenHere(this.storage, STORAGE_KEYS.messages);
  }
}
