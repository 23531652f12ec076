import {
  DOCUMENT,
  Injectable,
  type WritableSignal,
  inject,
  linkedSignal,
  signal,
  untracked,
} from '@angular/core';
import { typed } from '../ui/typed.ts';
import { AuthService } from './session/auth.ts';
import { type Written, writtenHere } from './session/written.ts';
import { STORAGE_KEYS, StorageService } from './storage.ts';

/** What something was typed for: its kind and the record that it speaks of. No other record's readers may get it. */
export type WordsName = `${string}/${string}`;

interface KeptEntry extends Written {
  readonly name: WordsName;
  readonly value: unknown;
}

/** Beyond these, the oldest make room. */
const MOST = 50;

/**
 * What people type for others waits on the device until it has been sent: whoever comes back to it finds it, also when
 * the page was closed or the session ended meanwhile.
 */
@Injectable({ providedIn: 'root' })
export class KeptWords {
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly onDevice = signal(this.read());
  /** As it was typed on this page, until another tab goes on with it. */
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

  get<T>(name: WordsName): T | undefined {
    const words = this.onPage();
    return (words.has(name) ? words.get(name) : this.onDevice().find(isFor(name))?.value) as T | undefined;
  }

  keep(name: WordsName, value: unknown): void {
    this.onPage.update((words) => new Map(words).set(name, value));
    const owner = untracked(this.auth.user)?.id ?? null;
    this.write(
      [{ name, value, owner }, ...this.read().filter((entry) => entry.name !== name)].slice(0, MOST),
    );
  }

  /** They have been sent, under this name and all below it ("name/…"). What another tab has written there since stays. */
  forget(name: WordsName): void {
    const isSent = (other: string) => other === name || other.startsWith(`${name}/`);
    const isHere = ({ name, value }: KeptEntry) =>
      JSON.stringify(value) === JSON.stringify(untracked(() => this.get(name)));
    const others = this.read().filter((entry) => !isSent(entry.name) || !isHere(entry));
    this.onPage.update((words) => new Map([...words].filter(([other]) => !isSent(other))));
    this.write(others);
  }

  /** What was written or sent there is so here too, or it would be sent twice. */
  private followOtherTabs(): void {
    const [before, now] = [this.onDevice(), this.read()];
    const valueIn = (entries: readonly KeptEntry[], name: string) =>
      JSON.stringify(entries.find(isFor(name))?.value);
    const isUntouched = ([name]: [string, unknown]) => valueIn(before, name) === valueIn(now, name);
    this.onPage.update((words) => new Map([...words].filter(isUntouched)));
    this.onDevice.set(now);
  }

  private read(): KeptEntry[] {
    return writtenHere<KeptEntry>(this.storage, STORAGE_KEYS.words) ?? [];
  }

  private write(entries: KeptEntry[]): void {
    this.storage.setJson(STORAGE_KEYS.words, entries);
    this.onDevice.set(entries);
  }
}

const isFor = (name: string) => (entry: KeptEntry) => entry.name === name;

/**
 * Like `typed`, for what is meant for somebody else: it waits under its name in `KeptWords` until it is forgotten there.
 * Created while its page is being created.
 */
export function keptWords<T>(name: () => WordsName, first: () => T): WritableSignal<T> {
  const words = inject(KeptWords);
  const [key, begin] = [typed(name), typed(first)];
  return linkedSignal(() => words.get<T>(key()) ?? begin(), {
    set: (value) => (value === begin() ? words.forget(key()) : words.keep(key(), value)),
  });
}
