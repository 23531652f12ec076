import { DOCUMENT, inject, Injectable } from '@angular/core';
import { EMPTY, filter, fromEvent, type Observable } from 'rxjs';
import { MAX_KNOWN_TOKENS } from '../../../../contract/limits.ts';
import { AuthService } from '../../core/session/auth.ts';
import { PlatformService } from '../../core/platform.ts';
import { keepSentAddresses, projectKeys, sentAddresses } from '../../core/session/project-keys.ts';
import { STORAGE_KEYS, StorageService } from '../../core/storage.ts';
import type { BriefEntry } from '../../domain/brief-entry.ts';
import type { ChangeTimes } from './answer-merge.ts';
import { type BriefAnswers, emptyAnswers, hasAnyAnswer } from './brief-answers.ts';
import type { BriefSource, TargetArtist, TargetStudio } from './brief-target.ts';

/** What is shown but not in here was changed on this device, and only that is sent. */
export interface SavedBrief {
  /** Null: it must be told again. */
  readonly entry: BriefEntry | null;
  readonly answers: BriefAnswers;
  /** The server refuses changes to what was changed after this. */
  readonly changedAt?: string;
}

/** Everything that is known about a brief in progress. */
export interface BriefDraftState {
  /** Tells this brief from another one, also while neither has a project. */
  readonly id: number;
  /** Of its project on the server; null until that is made. */
  readonly token: string | null;
  readonly entry: BriefEntry;
  readonly step: number;
  readonly answers: BriefAnswers;
  /** What the server had when it last answered; null: it must be told everything. */
  readonly saved: SavedBrief | null;
  /** The answers of a save that nobody has answered: they may have arrived. */
  readonly sent: BriefAnswers | null;
  readonly changeTimes: ChangeTimes;
  readonly target: TargetArtist | null;
  readonly studio: TargetStudio | null;
  readonly source: BriefSource | null;
  /** Pictures that the client has taken away and the server may still hold. */
  readonly removedReferences: readonly string[];
  /** From where the server measures distances. */
  readonly originCity: string | null;
}

/** The draft as the device keeps it, so that neither a reload nor a dead network loses an answer. */
export interface BriefLocalCopy extends BriefDraftState {
  /** There were changes that the server didn't have. */
  readonly dirty: boolean;
}

const LOCAL_COPY_VERSION = 2;

export function emptyDraft(): BriefDraftState {
  return {
    id: Math.random(),
    token: null,
    entry: { mode: 'discovery' },
    step: 0,
    answers: emptyAnswers(),
    saved: null,
    sent: null,
    changeTimes: {},
    target: null,
    studio: null,
    source: null,
    removedReferences: [],
    originCity: null,
  };
}

/** Whether there is more to a draft than the step that the client is on. */
export function isBegun({ token, answers }: BriefDraftState): boolean {
  return token !== null || hasAnyAnswer(answers);
}

/** Whether two tabs write the same brief. */
export function isSameBrief(one: BriefDraftState, other: BriefDraftState): boolean {
  return one.id === other.id || (one.token !== null && one.token === other.token);
}

/** What a device remembers of its client's projects: the draft in progress and the tokens of them all. */
@Injectable({ providedIn: 'root' })
export class DeviceProjects {
  private readonly storage = inject(StorageService);
  private readonly auth = inject(AuthService);
  private readonly window = inject(PlatformService).isBrowser ? inject(DOCUMENT).defaultView : null;

  /** Another tab has written the draft in progress, or put it away. */
  readonly written: Observable<unknown> = this.window
    ? fromEvent<StorageEvent>(this.window, 'storage').pipe(
        filter(({ key }) => key === STORAGE_KEYS.projectLocal),
      )
    : EMPTY;

  /** Must have settled before the first read. */
  init(): Promise<void> {
    return this.storage.init();
  }

  /** Newest first. */
  tokens(): string[] {
    return projectKeys(this.storage);
  }

  remember(token: string): void {
    const tokens = this.tokens();
    if (tokens[0] === token) return;
    const others = tokens.filter((other) => other !== token);
    this.storage.setJson(STORAGE_KEYS.projectTokens, [token, ...others].slice(0, MAX_KNOWN_TOKENS));
  }

  /** They belong to the account that is signed in, if there is one, and leave the device together with it. */
  own(...tokens: readonly string[]): void {
    // Artists' accounts have no projects of their own.
    if (!this.auth.user() || this.auth.isArtist()) return;
    const owned = new Set([...tokens, ...projectKeys(this.storage, 'projectOwned')]);
    this.storage.setJson(STORAGE_KEYS.projectOwned, [...owned].slice(0, MAX_KNOWN_TOKENS));
  }

  /** Whoever goes on writing after the account's session has ended keeps what they write, whoever they turn out to be. */
  disown(token: string): void {
    if (this.auth.state() !== 'anonymous' || !this.isOwned(token)) return;
    const others = projectKeys(this.storage, 'projectOwned').filter((other) => other !== token);
    this.storage.setJson(STORAGE_KEYS.projectOwned, others);
  }

  isOwned(token: string): boolean {
    return projectKeys(this.storage, 'projectOwned').includes(token);
  }

  forget(token: string): void {
    const others = this.tokens().filter((other) => other !== token);
    this.storage.setJson(STORAGE_KEYS.projectTokens, others);
    keepSentAddresses(this.storage, others);
    this.release(token);
  }

  /** Where the answers to a project go. Only the device that sent it knows: its link may be in a stranger's mailbox. */
  sentTo(token: string): string | null {
    return sentAddresses(this.storage)[token] ?? null;
  }

  noteSentTo(token: string, email: string): void {
    const addresses = { ...sentAddresses(this.storage), [token]: email };
    keepSentAddresses(this.storage, this.tokens(), addresses);
  }

  /** The project goes on without being the draft in progress. */
  release(token: string): void {
    if (this.activeToken() === token) this.setActiveToken(null);
  }

  /** Of the draft in progress. */
  activeToken(): string | null {
    return this.storage.get(STORAGE_KEYS.projectActive);
  }

  setActiveToken(token: string | null): void {
    if (token === null) this.storage.remove(STORAGE_KEYS.projectActive);
    else this.storage.set(STORAGE_KEYS.projectActive, token);
  }

  /** A copy that this version can't read is removed. */
  draft(): BriefLocalCopy | null {
    const stored = this.storage.getJson<Partial<BriefLocalCopy> & { v?: unknown }>(STORAGE_KEYS.projectLocal);
    if (stored?.v !== LOCAL_COPY_VERSION || !stored.answers) {
      this.storage.remove(STORAGE_KEYS.projectLocal);
      return null;
    }
    const { v, ...copy } = stored;
    const dirty = stored.dirty === true;
    // An earlier version had fewer questions.
    const inFull = (answers: BriefAnswers) => ({ ...emptyAnswers(), ...answers });
    const draft = { ...emptyDraft(), ...copy, answers: inFull(stored.answers) };
    // The version before keeps no more than whether the server has it all.
    const saved = dirty ? draft.saved : { entry: draft.entry, answers: draft.answers };
    return {
      ...draft,
      saved: saved && { ...saved, answers: inFull(saved.answers) },
      sent: draft.sent && inFull(draft.sent),
      dirty,
    };
  }

  /** A draft that isn't begun is marked, since it doesn't make its device the home of a project. */
  keepDraft(copy: BriefLocalCopy): void {
    const empty = isBegun(copy) ? undefined : true;
    if (empty && copy.step === 0) this.storage.remove(STORAGE_KEYS.projectLocal);
    else this.storage.setJson(STORAGE_KEYS.projectLocal, { v: LOCAL_COPY_VERSION, ...copy, empty });
  }

  /** One tab after the other: what the first has done, the next finds on the device. */
  async inTurn<T>(work: () => Promise<T>): Promise<T> {
    // Browsers have it only at safe addresses.
    const locks = this.window?.navigator.locks as LockManager | undefined;
    return locks ? locks.request(STORAGE_KEYS.projectLocal, work) : work();
  }

  /** Where the client is at home, when the device knows. */
  originCity(): string | null {
    return this.storage.get(STORAGE_KEYS.originCity);
  }
}
