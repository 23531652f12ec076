import {
  DOCUMENT,
  Injectable,
  type WritableSignal,
  inject,
  linkedSignal,
  signal,
  untracked,
} from '@angular/core';
import { formState } from '../../ui/form-state.ts';
import { STORAGE_KEYS, StorageService } from '../device/storage.ts';
import { AuthService } from '../session/auth.ts';
import { type UnsentRecord, readUnsent } from '../session/unsent-storage.ts';

/**
 * Identifies a text by its kind and its record, such as `note/noa`. It must name the record, or the text
 * could be sent to the wrong person.
 */
export type DraftKey = `${string}/${string}`;

interface DraftEntry extends UnsentRecord {
  readonly name: DraftKey;
  readonly value: unknown;
}

/** Maximum number of stored texts. The oldest are deleted first. */
const MAX_DRAFTS = 50;

/**
 * Stores text that the user is typing for another person, until it is sent. It survives closing the page and
 * an expired session. Fields use it through `savedDraft`.
 */
@Injectable({ providedIn: 'root' })
export class DraftStorage {
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly onDevice = signal(this.read());
  /** Text typed on this page. Another tab that changes a text removes it from here. */
  private readonly onPage = signal<ReadonlyMap<string, unknown>>(new Map());

  constructor() {
    inject(DOCUMENT).defaultView?.addEventListener('storage', ({ key }) => {
      if (key === STORAGE_KEYS.words) this.followOtherTabs();
    });
    this.auth.events.subscribe(() => {
      const left = this.read();
      this.onDevice.set(left);
      this.onPage.update((words) => new Map([...words].filter(([name]) => left.some(isFor(name)))));
    });
  }

  get<T>(name: DraftKey): T | undefined {
    const words = this.onPage();
    return (words.has(name) ? words.get(name) : this.onDevice().find(isFor(name))?.value) as T | undefined;
  }

  keep(name: DraftKey, value: unknown): void {
    this.onPage.update((words) => new Map(words).set(name, value));
    const owner = untracked(this.auth.user)?.id ?? null;
    this.write(
      [{ name, value, owner }, ...this.read().filter((entry) => entry.name !== name)].slice(0, MAX_DRAFTS),
    );
  }

  /**
   * Deletes a text once it is sent, with all texts below its name ("name/…"). Keeps those that another tab
   * has changed since.
   */
  forget(name: DraftKey): void {
    const isSent = (other: string) => other === name || other.startsWith(`${name}/`);
    const isHere = ({ name, value }: DraftEntry) =>
      JSON.stringify(value) === JSON.stringify(untracked(() => this.get(name)));
    const others = this.read().filter((entry) => !isSent(entry.name) || !isHere(entry));
    this.onPage.update((words) => new Map([...words].filter(([other]) => !isSent(other))));
    this.write(others);
  }

  /** Takes over what other tabs have typed or sent. Otherwise the same text could be sent twice. */
  private followOtherTabs(): void {
    const [before, now] = [this.onDevice(), this.read()];
    const valueIn = (entries: readonly DraftEntry[], name: string) =>
      JSON.stringify(entries.find(isFor(name))?.value);
    const isUntouched = ([name]: [string, unknown]) => valueIn(before, name) === valueIn(now, name);
    this.onPage.update((words) => new Map([...words].filter(isUntouched)));
    this.onDevice.set(now);
  }

  private read(): DraftEntry[] {
    return readUnsent<DraftEntry>(this.storage, STORAGE_KEYS.words) ?? [];
  }

  private write(entries: DraftEntry[]): void {
    this.storage.setJson(STORAGE_KEYS.words, entries);
    this.onDevice.set(entries);
  }
}

const isFor = (name: string) => (entry: DraftEntry) => entry.name === name;

/**
 * Signal for a form field whose text is meant for another person. Like `formState`, but `DraftStorage` stores
 * the text until `forget` is called with its name. Needs an injection context.
 */
export function savedDraft<T>(name: () => DraftKey, first: () => T): WritableSignal<T> {
  const drafts = inject(DraftStorage);
  const [key, begin] = [formState(name), formState(first)];
  return linkedSignal(() => drafts.get<T>(key()) ?? begin(), {
    set: (value) => (value === begin() ? drafts.forget(key()) : drafts.keep(key(), value)),
  });
}
