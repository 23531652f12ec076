import { computed, type Signal, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type { Project, ProjectReference, ReferenceKind } from '../../../../contract/projects.ts';
import type { MediaApi } from '../../core/api/media-api.ts';
import type { ProjectsApi } from '../../core/api/projects-api.ts';
import { errorBody, httpStatus, isMissingError } from '../../core/http.ts';
import type { BriefEntry } from '../../domain/brief-entry.ts';
import { UPLOAD_FAILED_TEXT } from '../../domain/image-files.ts';
import { withExistingTattoo, withoutDesign, withoutReference } from './answer-changes.ts';
import { Autosave } from './autosave.ts';
import { answersFromProject, type BriefAnswers, draftPatch } from './brief-answers.ts';
import { missingIn, stepForMissing } from './brief-missing.ts';
import { clampStep, modeFromEntryMode } from './brief-steps.ts';
import {
  contextPatch,
  draftCreateBody,
  entryFromProject,
  sameBriefEntry,
  targetArtistOf,
} from './brief-target.ts';
import { type BriefDraftState, type DeviceProjects, emptyDraft, isBegun } from './device-projects.ts';
import type { EntryContext } from './entry-context.ts';

export type SaveState = 'idle' | 'saving' | 'saved' | 'error';

export interface DraftServices {
  readonly projects: ProjectsApi;
  readonly media: MediaApi;
  readonly device: DeviceProjects;
  readonly isBrowser: boolean;
}

interface StartOptions {
  /** The server doesn't have these answers, or not all of them. */
  readonly dirty?: boolean;
  readonly saveState?: SaveState;
  /** The client hasn't done anything in it yet. */
  readonly isLook?: boolean;
}

/** A picture that the current project doesn't have: it came along from one that is gone. */
const LOCAL_ID = 'local-';

/** The answers with which the server says that a project isn't ours to write to, or no longer. */
const PROJECT_REFUSED = [400, 403, 404];

/**
 * One brief in progress and its way to the server. Another brief is another object: whatever was still under
 * way for this one ends here and can't touch the next.
 */
export class BriefDraft {
  private readonly services: DraftServices;
  private readonly current = signal(emptyDraft());
  private readonly autosave = new Autosave(
    () => this.isUnsaved(),
    () => this.save(),
  );

  /** Counts the changes; `savedVersion` is the count that the server has heard of. */
  private version = 0;
  private savedVersion = 0;
  /** The entry that the server knows; null when it must be told. */
  private savedEntry: BriefEntry | null;
  private saveFailure: unknown = null;
  private creating: Promise<string> | null = null;
  private attaching: Promise<unknown> = Promise.resolve();
  private isShelved = false;
  private looking: boolean;

  private readonly saving = signal<SaveState>('idle');
  private readonly refused = signal(false);
  private readonly uploads = signal(0);
  private readonly failedUpload = signal<string | null>(null);

  readonly state: Signal<BriefDraftState> = this.current.asReadonly();
  readonly answers = computed(() => this.current().answers);
  readonly saveState = this.saving.asReadonly();
  /** The target takes no briefs any more. */
  readonly isRefused = this.refused.asReadonly();
  readonly uploading = computed(() => this.uploads() > 0);
  /** Why the last picture didn't arrive. */
  readonly uploadProblem = this.failedUpload.asReadonly();

  constructor(
    services: DraftServices,
    state = emptyDraft(),
    { dirty = false, saveState = 'idle', isLook = false }: StartOptions = {},
  ) {
    this.services = services;
    this.current.set({ ...state, step: clampStep(state.entry.mode, state.step) });
    this.savedEntry = state.entry;
    this.saving.set(saveState);
    this.looking = isLook;
    if (dirty) this.forgetSaved();
  }

  /** The brief of a project that the server has just answered with. `known` is what the device had of it. */
  static of(project: Project, services: DraftServices, known?: BriefDraftState): BriefDraft {
    const { publicToken: token, target, targetStudio: studio, source, entryMode, originCity } = project;
    const entry = entryFromProject(project);
    const draft = new BriefDraft(
      services,
      {
        ...emptyDraft(),
        token,
        entry,
        step: known?.step ?? 0,
        answers: answersFromProject(project, known?.answers),
        target: target && targetArtistOf(target),
        studio,
        source,
        originCity,
      },
      { saveState: 'saved' },
    );
    // Its target is gone: from now on it is open to any artist, which the server must hear.
    if (entry.mode !== modeFromEntryMode(entryMode)) draft.savedEntry = null;
    return draft;
  }

  /**
   * A brief of its own with the same answers, for a look at what may come of them. Server and device hear of it
   * only when the client does something in it: until then they keep this one.
   */
  look(): BriefDraft {
    const { answers, originCity } = this.current();
    const state = { ...emptyDraft(), answers: withLocalPictures(answers), originCity };
    return new BriefDraft(this.services, state, { isLook: true });
  }

  isLook(): boolean {
    return this.looking;
  }

  // What the client does

  change(answers: BriefAnswers): void {
    const before = this.current();
    if (answers === before.answers) return;
    this.endLook();
    const dropped = before.answers.references.filter(
      (picture) => !isLocal(picture) && !answers.references.includes(picture),
    );
    const removedReferences = [...before.removedReferences, ...dropped.map(({ id }) => id)];
    this.update({ answers, removedReferences });
    this.version++;
    this.keepOnDevice();
    this.schedule();
  }

  goTo(step: number): void {
    this.update({ step: clampStep(this.current().entry.mode, step) });
    this.keepOnDevice();
  }

  /** The same answers for somebody else, but for what a post or a design has decided. */
  enter(entry: BriefEntry, { target, studio, source, answers: decided }: EntryContext): void {
    const before = this.current();
    const answers = { ...withoutDesign(before.answers), ...decided };
    // Whoever has answered everything only chooses again whom it goes to.
    const missing = [...missingIn(before.entry.mode, before.answers), ...missingIn(entry.mode, answers)];
    const isReady = !source && !sameBriefEntry(entry, before.entry) && !missing.length;
    const step = isReady ? stepForMissing(entry.mode, []) : 0;
    this.update({ entry, step, target, studio, source, answers });
    if (decided) this.version++;
    this.refused.set(false);
    this.keepOnDevice();
    if (this.isDirty()) this.schedule(0);
  }

  /**
   * Uploads a picture and adds it to the project; false when that failed. One after the other: a slow one would take
   * the place of one that was chosen later.
   */
  attach(file: Blob, kind: ReferenceKind, name?: string): Promise<boolean> {
    this.endLook();
    this.uploads.update((count) => count + 1);
    const fileName = name || (file instanceof File && file.name) || 'reference';
    const attached = this.attaching.then(() => this.upload(file, kind, fileName));
    this.attaching = attached;
    return attached;
  }

  /** Until no picture is on its way. */
  async attached(): Promise<void> {
    await this.attaching;
  }

  private async upload(file: Blob, kind: ReferenceKind, name: string): Promise<boolean> {
    const { media, projects } = this.services;
    this.failedUpload.set(null);
    try {
      const { url } = await firstValueFrom(media.upload(file, 'reference', name));
      const token = await this.projectToken();
      this.takeReferences(await firstValueFrom(projects.addReference(token, { url, name, kind })));
      return true;
    } catch (error) {
      this.failedUpload.set([errorBody(error)?.message].flat()[0] ?? UPLOAD_FAILED_TEXT);
      return false;
    } finally {
      this.uploads.update((count) => count - 1);
    }
  }

  // Saving

  schedule(delay?: number): void {
    if (this.services.isBrowser && !this.isShelved) this.autosave.schedule(delay);
  }

  /** Saves now. Never fails: a save that did answers null. */
  flush(): Promise<Project | null> {
    return this.autosave.flush();
  }

  /** Brings every change to the server, or fails with what is in the way. */
  async settle(): Promise<void> {
    await this.flush();
    if (!this.isUnsaved()) return;
    if (this.saveFailure !== null) throw this.saveFailure;
    // Something changed while the rest was being saved.
    await this.settle();
  }

  /** The token of the project with all answers in it. */
  async settledToken(): Promise<string> {
    this.endLook();
    await this.settle();
    return this.projectToken();
  }

  /** Stops saving for a while; resolves when nothing is under way. */
  async pause(): Promise<void> {
    this.autosave.cancel();
    await this.autosave.idle();
  }

  /** Another brief has taken its place. */
  shelve(): void {
    this.isShelved = true;
    this.autosave.cancel();
  }

  isDirty(): boolean {
    const { removedReferences } = this.current();
    return this.version !== this.savedVersion || !this.isEntrySaved() || removedReferences.length > 0;
  }

  /** False when the client has said since that home is another city. */
  isOriginSaved(): boolean {
    const city = this.services.device.originCity();
    return city === null || city === this.current().originCity;
  }

  keepOnDevice(): void {
    if (!this.isShelved && !this.looking)
      this.services.device.keepDraft({ ...this.current(), dirty: this.isDirty() });
  }

  /** Goes on in a project that exists already. */
  continueIn(token: string): void {
    this.update({ token });
    this.keepOnDevice();
    this.schedule(0);
  }

  /** Its project is gone, sent or somebody else's. The answers stay, for a new one. */
  leaveProject(): void {
    this.update({ token: null, answers: withLocalPictures(this.answers()), removedReferences: [] });
    this.forgetSaved();
    this.keepOnDevice();
  }

  private isEntrySaved(): boolean {
    return this.savedEntry !== null && sameBriefEntry(this.current().entry, this.savedEntry);
  }

  private isUnsaved(): boolean {
    const hasNews = this.isDirty() || !this.isOriginSaved();
    return this.services.isBrowser && !this.looking && hasNews && isBegun(this.current());
  }

  /** From now on this is the brief in progress. */
  private endLook(): void {
    if (!this.looking) return;
    this.looking = false;
    this.forgetSaved();
    this.services.device.setActiveToken(null);
  }

  private async save(): Promise<Project | null> {
    this.saving.set('saving');
    this.saveFailure = null;
    try {
      const token = await this.projectToken();
      await this.settleReferences(token);
      const { version } = this;
      const { entry, answers } = this.current();
      const originCity = this.services.device.originCity();
      const patch = {
        ...draftPatch(answers),
        ...(this.isEntrySaved() ? {} : contextPatch(entry)),
        ...(originCity && !this.isOriginSaved() && { origin: { city: originCity } }),
      };
      const project = await firstValueFrom(this.services.projects.updateDraft(token, patch));
      this.savedVersion = version;
      this.savedEntry = entry;
      if (originCity) this.update({ originCity });
      this.refused.set(false);
      if (project.target && sameBriefEntry(entry, this.current().entry)) {
        this.update({ target: targetArtistOf(project.target) });
      }
      this.saving.set(this.isDirty() ? 'saving' : 'saved');
      if (this.isDirty()) this.schedule();
      return project;
    } catch (error) {
      this.saveFailure = error;
      await this.recover(httpStatus(error));
      this.saving.set('error');
      return null;
    } finally {
      this.keepOnDevice();
    }
  }

  /** The project is made when it is first needed, and only once however many need it. */
  private projectToken(): Promise<string> {
    const { token } = this.current();
    if (token !== null) return Promise.resolve(token);
    return (this.creating ??= this.createProject().finally(() => (this.creating = null)));
  }

  private async createProject(): Promise<string> {
    const { projects, device } = this.services;
    const { entry } = this.current();
    const originCity = device.originCity();
    const body = draftCreateBody(entry, originCity);
    const { publicToken: token } = await firstValueFrom(projects.createDraft(body));
    this.savedEntry = entry;
    this.update({ token, originCity });
    device.remember(token);
    device.own(token);
    if (!this.isShelved) device.setActiveToken(token);
    this.keepOnDevice();
    return token;
  }

  /** Takes away and adds what the server hasn't heard of. */
  private async settleReferences(token: string): Promise<void> {
    const { projects } = this.services;
    for (const id of this.current().removedReferences) {
      await firstValueFrom(projects.removeReference(token, id));
      const removedReferences = this.current().removedReferences.filter((other) => other !== id);
      this.update({ removedReferences });
    }
    for (const picture of this.answers().references.filter(isLocal)) await this.attachAgain(token, picture);
  }

  private async attachAgain(token: string, { id, url, name, kind }: ProjectReference): Promise<void> {
    try {
      const body = { url, name, kind };
      this.takeReferences(await firstValueFrom(this.services.projects.addReference(token, body)), id);
    } catch (error) {
      if (httpStatus(error) !== 400) throw error;
      // The server has lost the picture too, and would refuse it for ever.
      this.update({ answers: withoutReference(this.answers(), id) });
    }
  }

  /** `added` is the picture that the server has just taken over. */
  private takeReferences(project: Project, added?: string): void {
    const { answers, removedReferences } = this.current();
    const stored = answersFromProject(project).references.filter(({ id }) => !removedReferences.includes(id));
    const local = answers.references.filter((picture) => isLocal(picture) && picture.id !== added);
    this.update({ answers: { ...answers, references: [...stored, ...local] } });
    this.keepOnDevice();
    // The client said meanwhile that there is nothing to photograph.
    if (answers.hasExistingTattoo === false && stored.some(({ kind }) => kind === 'ZONE_PHOTO')) {
      this.change(withExistingTattoo(this.answers(), false));
    }
  }

  /** After a failed save: finds out whether the project can still be written to. */
  private async recover(status: number | null): Promise<void> {
    const { token } = this.current();
    this.refused.set(status === 409);
    if (token === null || !PROJECT_REFUSED.includes(status ?? 0)) return;
    try {
      const project = await firstValueFrom(this.services.projects.draft(token));
      if (project.status === 'DRAFT') return;
      this.services.device.release(token);
    } catch (error) {
      if (!isMissingError(error)) return;
      this.services.device.forget(token);
    }
    this.leaveProject();
  }

  private forgetSaved(): void {
    this.savedVersion = this.version - 1;
    this.savedEntry = null;
  }

  private update(changes: Partial<BriefDraftState>): void {
    this.current.update((state) => ({ ...state, ...changes }));
  }
}

function isLocal({ id }: ProjectReference): boolean {
  return id.startsWith(LOCAL_ID);
}

/** The pictures are still to be added to a project. */
function withLocalPictures(answers: BriefAnswers): BriefAnswers {
  const references = answers.references.map((picture) =>
    isLocal(picture) ? picture : { ...picture, id: LOCAL_ID + picture.id },
  );
  return { ...answers, references };
}
