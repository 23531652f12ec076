import { DOCUMENT, inject, signal } from '@angular/core';
import { type Observable, Subject } from 'rxjs';
import { STORAGE_KEYS, StorageService } from '../device/storage.ts';
import { unsentImages } from '../device/unsent-images.ts';
import { makeClientMessageId } from '../http/client-message-id.ts';
import { type UnsentRecord, readUnsent } from '../session/unsent-storage.ts';
import type { DraftKey } from './draft-storage.ts';

/** Identifies a conversation: for the client by project token and artist, for the artist by request id. */
export type ConversationRef =
  { readonly token: string; readonly artist: string } | { readonly request: string };

/** A message that the user has sent, but that the server hasn't stored yet. */
export interface UnsentMessage extends UnsentRecord {
  /** Stays the same on a retry, so that the server stores the message only once. */
  readonly id: string;
  readonly to: ConversationRef;
  readonly writtenAt: number;
  /** The typed text. Empty when `text` only names the image. */
  readonly typed: string;
  readonly text: string;
  /** URLs of uploaded images. */
  readonly attachments: readonly string[];
  /** The message has an image that still has to be uploaded. */
  readonly needsPicture?: boolean;
  /** The last attempt failed. This message and the ones after it wait until the user retries. */
  readonly hasFailed?: boolean;
}

export interface NewMessage
  extends
    Pick<UnsentMessage, 'to' | 'owner' | 'typed' | 'text'>,
    Partial<Pick<UnsentMessage, 'attachments'>> {
  readonly file?: File;
  /**
   * Time of the newest message that the writer has seen. The new one is dated after it, even if the device's
   * clock is slow.
   */
  readonly after: number;
}

interface Picture {
  readonly file: Blob;
  /** Object URL of the local file. */
  readonly preview: string;
}

export const conversationKey = (conversation: ConversationRef): string =>
  'request' in conversation ? conversation.request : `${conversation.token}/${conversation.artist}`;

/** Name under which `DraftStorage` stores the text being typed in a conversation. */
export const draftKey = (conversation: ConversationRef): DraftKey =>
  `message/${conversationKey(conversation)}`;

export const isIn = (conversation: ConversationRef) => {
  const name = conversationKey(conversation);
  return ({ to }: UnsentMessage) => conversationKey(to) === name;
};

/**
 * Stores unsent messages and their images on the device, shared by all tabs. For `MessageQueue` only, through
 * which pages send messages.
 */
export class UnsentMessages {
  private readonly storage = inject(StorageService);

  private readonly images = new Map<string, Picture>();
  private readonly messages = signal<readonly UnsentMessage[]>(this.onDevice() ?? []);
  private readonly gone = new Subject<UnsentMessage>();
  /** Ids of messages that exist only in this tab, because the device's storage was full. */
  private unkept: ReadonlySet<string> = new Set();

  /** Sorted by `writtenAt`, oldest first. */
  readonly all = this.messages.asReadonly();
  /** Emits messages that another tab has sent, or has put back into the input field. */
  readonly goneElsewhere: Observable<UnsentMessage> = this.gone.asObservable();

  constructor() {
    inject(DOCUMENT).defaultView?.addEventListener('storage', ({ key }) => {
      if (key === STORAGE_KEYS.messages) this.followOtherTabs();
    });
  }

  in(conversation: ConversationRef): UnsentMessage[] {
    return this.messages().filter(isIn(conversation));
  }

  isWaiting({ id }: UnsentMessage): boolean {
    return this.messages().some((message) => message.id === id);
  }

  /** Returns the messages that would be lost with this tab, because the device's storage was full. */
  onlyHere(): UnsentMessage[] {
    return this.messages().filter(({ id }) => this.unkept.has(id));
  }

  /** True if no messages are stored on the device any more, as after signing out. */
  areForgotten(): boolean {
    return this.onDevice() === null;
  }

  // Changes

  add({ to, owner, typed, text, attachments = [], file, after }: NewMessage): void {
    const id = makeClientMessageId();
    if (file) {
      this.showPicture(id, file);
      void unsentImages.keep(id, file);
    }
    this.change((messages) => {
      const writtenAt = Math.max(Date.now(), after + 1, (messages.at(-1)?.writtenAt ?? 0) + 1);
      const message = { id, to, owner, writtenAt, typed, text, attachments };
      return [...messages, file ? { ...message, needsPicture: true } : message];
    });
  }

  /** Applies `changes` to the matching messages that are still unsent. */
  update(which: (message: UnsentMessage) => boolean, changes: Partial<UnsentMessage>): void {
    this.change((messages) =>
      messages.map((message) => (which(message) ? { ...message, ...changes } : message)),
    );
  }

  /** Removes the messages, but keeps their images until `releasePicture` is called. */
  takeOut(taken: readonly UnsentMessage[]): void {
    const ids = new Set(taken.map(({ id }) => id));
    this.change((messages) => messages.filter(({ id }) => !ids.has(id)));
  }

  remove(messages: readonly UnsentMessage[]): void {
    this.takeOut(messages);
    messages.forEach((message) => this.releasePicture(message));
  }

  /** Reloads the messages, including those of other tabs, and drops all that don't match `isMeant`. */
  readAnew(isMeant: (message: UnsentMessage) => boolean = () => true): void {
    this.messages.set(this.reread().filter(isMeant));
  }

  // Images

  fileOf({ id }: UnsentMessage): Blob | undefined {
    return this.images.get(id)?.file;
  }

  picturesOf({ id, attachments }: UnsentMessage): readonly string[] {
    const image = this.images.get(id);
    return image ? [image.preview] : attachments;
  }

  /** Loads the message's image from the device. Resolves to false if it needs one and the image is gone. */
  async findPicture({ id, needsPicture }: UnsentMessage): Promise<boolean> {
    if (!needsPicture || this.images.has(id)) return true;
    const kept = await unsentImages.get(id);
    if (kept) this.showPicture(id, kept);
    return kept !== null;
  }

  releasePicture({ id }: UnsentMessage): void {
    const image = this.images.get(id);
    if (image) URL.revokeObjectURL(image.preview);
    this.images.delete(id);
    void unsentImages.drop(id);
  }

  private showPicture(id: string, file: Blob): void {
    this.images.set(id, { file, preview: URL.createObjectURL(file) });
    this.messages.update((messages) => [...messages]);
  }

  // Storage on the device

  private change(next: (messages: readonly UnsentMessage[]) => UnsentMessage[]): void {
    const before = new Set(this.onDevice()?.map(({ id }) => id));
    const messages = next(this.reread());
    this.messages.set(messages);
    // If the storage is full, keep at least the messages that were stored before.
    if (!this.keep(messages)) this.keep(messages.filter(({ id }) => before.has(id)));
  }

  /** Returns false if some messages didn't fit into the device's storage. */
  private keep(messages: readonly UnsentMessage[]): boolean {
    this.storage.setJson(STORAGE_KEYS.messages, messages);
    const kept = new Set(this.onDevice()?.map((message) => JSON.stringify(message)));
    const unkept = this.messages().filter((message) => !kept.has(JSON.stringify(message)));
    this.unkept = new Set(unkept.map(({ id }) => id));
    return unkept.length === 0;
  }

  /**
   * Merges the stored messages with those that exist only in this tab. If storage is blocked, that is all of
   * them.
   */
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
    return readUnsent(this.storage, STORAGE_KEYS.messages);
  }
}
