import { inject, Injectable } from '@angular/core';
import { MAX_KNOWN_TOKENS } from '../../../../contract/limits.ts';
import { AuthService } from '../../core/session/auth.ts';
import { projectKeys } from '../../core/session/project-keys.ts';
import { STORAGE_KEYS, StorageService } from '../../core/storage.ts';
import type { BriefEntry } from '../../domain/brief-entry.ts';
import { type BriefAnswers, emptyAnswers, hasAnyAnswer } from './brief-answers.ts';
import type { BriefSource, TargetArtist, TargetStudio } from './brief-target.ts';

/** Everything that is known about a brief in progress. */
export interface BriefDraftState {
  /** Of its project on the server; null until that is made. */
  readonly token: string | null;
  readonly entry: BriefEntry;
  readonly step: number;
  readonly answers: BriefAnswers;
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
    token: null,
    entry: { mode: 'discovery' },
    step: 0,
    answers: emptyAnswers(),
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

/** What a device remembers of its client's projects: the draft in progress and the tokens of them all. */
@Injectable({ providedIn: 'root' })
export class DeviceProjects {
  private readonly storage = inject(StorageService);
  private readonly auth = inject(AuthService);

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

  forget(token: string): void {
    const others = this.tokens().filter((other) => other !== token);
    this.storage.setJson(STORAGE_KEYS.projectTokens, others);
    this.release(token);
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
    const answers = { ...emptyAnswers(), ...stored.answers };
    return { ...emptyDraft(), ...copy, answers, dirty: stored.dirty === true };
  }

  /** A draft that isn't begun is marked, since it doesn't make its device the home of a project. */
  keepDraft(copy: BriefLocalCopy): void {
    const empty = isBegun(copy) ? undefined : true;
    if (empty && copy.step === 0) this.storage.remove(STORAGE_KEYS.projectLocal);
    else this.storage.setJson(STORAGE_KEYS.projectLocal, { v: LOCAL_COPY_VERSION, ...copy, empty });
  }

  /** Where the client is at home, when the device knows. */
  originCity(): string | null {
    return this.storage.get(STORAGE_KEYS.originCity);
  }
}
