import { DOCUMENT, inject, Injectable } from '@angular/core';
import { EMPTY, filter, fromEvent, type Observable } from 'rxjs';
import { MAX_KNOWN_TOKENS } from '../../../../contract/limits.ts';
import { AuthService } from '../../core/session/auth.ts';
import { PlatformService } from '../../core/device/platform.ts';
import { keepSentAddresses, projectTokens, sentAddresses } from '../../core/session/project-tokens.ts';
import { STORAGE_KEYS, StorageService } from '../../core/device/storage.ts';
import type { BriefEntry } from '../../domain/brief/brief-entry.ts';
import type { ChangeTimes } from './answer-merge.ts';
import { type BriefAnswers, emptyAnswers, hasAnyAnswer } from './brief-answers.ts';
import type { BriefSource, TargetArtist, TargetStudio } from './brief-target.ts';

/** The last version that this device and the server had in common. Only differences from it are sent. */
export interface SavedBrief {
  /** Null if the recipient has to be sent again. */
  readonly entry: BriefEntry | null;
  readonly answers: BriefAnswers;
  /**
   * Version of the saved answers, for optimistic locking: the server rejects edits to answers that have
   * changed since.
   */
  readonly changedAt?: string;
}

/** State of a brief in progress. */
export interface BriefDraftState {
  /** Identifies the brief, even while it has no project yet. */
  readonly id: number;
  /** Token of its project on the server. Null until the project is created. */
  readonly token: string | null;
  readonly entry: BriefEntry;
  readonly step: number;
  readonly answers: BriefAnswers;
  /** The server's version from its last response. Null if everything has to be sent. */
  readonly saved: SavedBrief | null;
  /** The answers of a save that got no response, so they may have arrived. */
  readonly sent: BriefAnswers | null;
  readonly changeTimes: ChangeTimes;
  readonly target: TargetArtist | null;
  readonly studio: TargetStudio | null;
  readonly source: BriefSource | null;
  /** Ids of images that were removed here, but may still be on the server. */
  readonly removedReferences: readonly string[];
  /** City from which the server measures distances. */
  readonly originCity: string | null;
}

/** The draft as stored on the device, so that no answer is lost by a reload or without a connection. */
export interface BriefLocalCopy extends BriefDraftState {
  /** Whether there were changes that the server didn't have. */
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

/** Whether the draft is stored on the server or has any answers. */
export function isBegun({ token, answers }: BriefDraftState): boolean {
  return token !== null || hasAnyAnswer(answers);
}

/** Whether two tabs have the same brief open. */
export function isSameBrief(one: BriefDraftState, other: BriefDraftState): boolean {
  return one.id === other.id || (one.token !== null && one.token === other.token);
}

/** Stores the client's projects on this device: the draft in progress, and the tokens of all projects. */
@Injectable({ providedIn: 'root' })
export class DeviceProjects {
  private readonly storage = inject(StorageService);
  private readonly auth = inject(AuthService);
  private readonly window = inject(PlatformService).isBrowser ? inject(DOCUMENT).defaultView : null;

  /** Emits when another tab has stored or removed the draft in progress. */
  readonly written: Observable<unknown> = this.window
    ? fromEvent<StorageEvent>(this.window, 'storage').pipe(
        filter(({ key }) => key === STORAGE_KEYS.projectLocal),
      )
    : EMPTY;

  /** Must have resolved before anything is read. */
  init(): Promise<void> {
    return this.storage.init();
  }

  /** Newest first. */
  tokens(): string[] {
    return projectTokens(this.storage);
  }

  remember(token: string): void {
    const tokens = this.tokens();
    if (tokens[0] === token) return;
    const others = tokens.filter((other) => other !== token);
    this.storage.setJson(STORAGE_KEYS.projectTokens, [token, ...others].slice(0, MAX_KNOWN_TOKENS));
  }

  /**
   * Assigns projects to the signed-in account, if there is one. They are removed from the device when it
   * signs out.
   */
  own(...tokens: readonly string[]): void {
    // Artist accounts have no projects of their own.
    if (!this.auth.user() || this.auth.isArtist()) return;
    const owned = new Set([...tokens, ...projectTokens(this.storage, 'projectOwned')]);
    this.storage.setJson(STORAGE_KEYS.projectOwned, [...owned].slice(0, MAX_KNOWN_TOKENS));
  }

  /**
   * Detaches a draft from its account when it is edited after the session has expired. It then stays on the
   * device for the next user who signs in.
   */
  disown(token: string): void {
    if (this.auth.state() !== 'anonymous' || !this.isOwned(token)) return;
    const others = projectTokens(this.storage, 'projectOwned').filter((other) => other !== token);
    this.storage.setJson(STORAGE_KEYS.projectOwned, others);
  }

  isOwned(token: string): boolean {
    return projectTokens(this.storage, 'projectOwned').includes(token);
  }

  forget(token: string): void {
    const others = this.tokens().filter((other) => other !== token);
    this.storage.setJson(STORAGE_KEYS.projectTokens, others);
    keepSentAddresses(this.storage, others);
    this.release(token);
  }

  /**
   * Email address that receives the artists' responses. Only the device that sent the project knows it,
   * because the project's link may be in a stranger's mailbox.
   */
  sentTo(token: string): string | null {
    return sentAddresses(this.storage)[token] ?? null;
  }

  noteSentTo(token: string, email: string): void {
    const addresses = { ...sentAddresses(this.storage), [token]: email };
    keepSentAddresses(this.storage, this.tokens(), addresses);
  }

  /** The project is no longer the draft in progress, but stays on the device. */
  release(token: string): void {
    if (this.activeToken() === token) this.setActiveToken(null);
  }

  /** Token of the draft in progress. */
  activeToken(): string | null {
    return this.storage.get(STORAGE_KEYS.projectActive);
  }

  setActiveToken(token: string | null): void {
    if (token === null) this.storage.remove(STORAGE_KEYS.projectActive);
    else this.storage.set(STORAGE_KEYS.projectActive, token);
  }

  /** Returns the stored draft. A draft that this version can't read is removed. */
  draft(): BriefLocalCopy | null {
    const stored = this.storage.getJson<Partial<BriefLocalCopy> & { v?: unknown }>(STORAGE_KEYS.projectLocal);
    if (stored?.v !== LOCAL_COPY_VERSION || !stored.answers) {
      this.storage.remove(STORAGE_KEYS.projectLocal);
      return null;
    }
    const { v, ...copy } = stored;
    const dirty = stored.dirty === true;
    // Add the questions that an earlier version of the app didn't have.
    const inFull = (answers: BriefAnswers) => ({ ...emptyAnswers(), ...answers });
    const draft = { ...emptyDraft(), ...copy, answers: inFull(stored.answers) };
    // The previous version only stored whether the server had everything, not `saved` itself.
    const saved = dirty ? draft.saved : { entry: draft.entry, answers: draft.answers };
    return {
      ...draft,
      saved: saved && { ...saved, answers: inFull(saved.answers) },
      sent: draft.sent && inFull(draft.sent),
      dirty,
    };
  }

  /**
   * Stores the draft on the device. A draft without answers is marked as `empty`, so that the device doesn't
   * count as having a project. It is removed if the client is still at the first step.
   */
  keepDraft(copy: BriefLocalCopy): void {
    const empty = isBegun(copy) ? undefined : true;
    if (empty && copy.step === 0) this.storage.remove(STORAGE_KEYS.projectLocal);
    else this.storage.setJson(STORAGE_KEYS.projectLocal, { v: LOCAL_COPY_VERSION, ...copy, empty });
  }

  /**
   * Runs `work` in one tab at a time, so that each tab sees what the previous one has stored on the device.
   */
  async inTurn<T>(work: () => Promise<T>): Promise<T> {
    // The Web Locks API is missing in insecure contexts (plain HTTP).
    const locks = this.window?.navigator.locks as LockManager | undefined;
    return locks ? locks.request(STORAGE_KEYS.projectLocal, work) : work();
  }

  /** The client's city, if the device knows it. */
  originCity(): string | null {
    return this.storage.get(STORAGE_KEYS.originCity);
  }
}
