import { computed, type Signal, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type { DraftPatch, Project, ProjectReference, ReferenceKind } from '../../../../contract/projects.ts';
import type { ProjectsApi } from '../../core/api/projects-api.ts';
import { errorCode, errorText, httpStatus, isMissingError } from '../../core/http/http.ts';
import type { MediaApi } from '../../core/pictures/media-api.ts';
import type { BriefEntry } from '../../domain/brief/brief-entry.ts';
import { UPLOAD_FAILED_TEXT } from '../../domain/pictures/image-files.ts';
import { withExistingTattoo, withoutReference, withoutSource } from './answer-changes.ts';
import { type ChangeTimes, changesBetween, mergedAnswers, timesOfChanges } from './answer-merge.ts';
import { Autosave } from './autosave.ts';
import { answersFromProject, BRIEF_TEXTS, type BriefAnswers, emptyAnswers } from './brief-answers.ts';
import { missingIn, stepForMissing } from './brief-missing.ts';
import { clampStep, modeFromEntryMode, stepIdAt, stepIndexOf } from './brief-steps.ts';
import {
  contextPatch,
  draftCreateBody,
  entryFromProject,
  sameBriefEntry,
  targetArtistOf,
} from './brief-target.ts';
import {
  type BriefDraftState,
  type DeviceProjects,
  emptyDraft,
  isBegun,
  isSameBrief,
  type SavedBrief,
} from './device-projects.ts';
import type { EntryContext } from './entry-context.ts';

export type SaveState = 'idle' | 'saving' | 'saved' | 'error';

export interface DraftServices {
  readonly projects: ProjectsApi;
  readonly media: MediaApi;
  readonly device: DeviceProjects;
  readonly isBrowser: boolean;
}

interface StartOptions {
  readonly saveState?: SaveState;
  /** Whether the draft is only a preview (see `look`). */
  readonly isLook?: boolean;
}

/** Id prefix of images that were uploaded for another project, and still have to be added to this one. */
const LOCAL_ID = 'local-';

/** HTTP statuses after which the draft checks whether its project can still be edited. */
const PROJECT_REFUSED = [400, 403, 404];

/**
 * A brief in progress, which is kept in sync with the server. It sends only what was changed here, and merges
 * what was changed on other devices. Another brief gets a new object, so that requests still in flight can't
 * affect it.
 */
export class BriefDraft {
  private readonly services: DraftServices;
  private readonly current = signal(emptyDraft());
  private readonly autosave = new Autosave(
    () => this.isUnsaved(),
    () => this.save(),
  );

  /**
   * False until the server has responded, and again after a failed request. The server's version is then
   * loaded and merged before the next save.
   */
  private isInTouch = false;
  /** Incremented when the server has stored an image, so that responses to earlier requests don't remove it. */
  private imagesVersion = 0;
  private saveFailure: unknown = null;
  private lostPicture: string | null = null;
  private creating: Promise<string> | null = null;
  private attaching: Promise<unknown> = Promise.resolve();
  private isShelved = false;
  private looking: boolean;

  private readonly saving = signal<SaveState>('idle');
  private readonly refused = signal(false);
  private readonly uploads = signal(0);
  private readonly changesElsewhere = signal(0);
  private readonly move = signal<Readonly<Record<'from' | 'to', BriefEntry>> | null>(null);
  private readonly left = signal(false);

  readonly state: Signal<BriefDraftState> = this.current.asReadonly();
  readonly answers = computed(() => this.current().answers);
  readonly saveState = this.saving.asReadonly();
  /** Whether the artist or studio no longer accepts briefs. */
  readonly isRefused = this.refused.asReadonly();
  readonly uploading = computed(() => this.uploads() > 0);
  /**
   * Number of changes that came from other devices or tabs. A client who is about to send the brief has to
   * see them first.
   */
  readonly news = this.changesElsewhere.asReadonly();
  /** Set if the brief was addressed to a different recipient on another device. */
  readonly moved = this.move.asReadonly();
  /** Whether the brief was sent from another device or tab. */
  readonly isSent = this.left.asReadonly();
  /** Texts typed here that hadn't been saved when the brief was sent from another device or tab. */
  readonly lateTexts = computed(() => {
    const unsaved = this.isSent() ? this.unsavedAnswers() : {};
    return BRIEF_TEXTS.map((field) => unsaved[field]).filter((text) => typeof text === 'string');
  });

  constructor(
    services: DraftServices,
    state = emptyDraft(),
    { saveState = 'idle', isLook = false }: StartOptions = {},
  ) {
    this.services = services;
    this.current.set({ ...state, step: clampStep(state.entry.mode, state.step) });
    this.saving.set(saveState);
    this.looking = isLook;
  }

  /** Creates the draft of a project that has just been loaded. */
  static of(project: Project, services: DraftServices): BriefDraft {
    const { publicToken: token, originCity } = project;
    const answers = answersFromProject(project);
    const state = { ...emptyDraft(), ...addressOf(project), token, answers, originCity };
    const draft = new BriefDraft(
      services,
      { ...state, saved: savedBy(project, answers) },
      { saveState: 'saved' },
    );
    draft.isInTouch = true;
    return draft;
  }

  /**
   * Creates a separate draft with the same answers, for a client who looks at a flash design or wanted post.
   * Server and device keep the current draft until the client changes something in the new one.
   */
  look(): BriefDraft {
    const { answers, originCity } = this.current();
    const state = { ...emptyDraft(), answers: withLocalPictures(answers), originCity };
    return new BriefDraft(this.services, state, { isLook: true });
  }

  isLook(): boolean {
    return this.looking;
  }

  // Changes by the client

  change(answers: BriefAnswers): void {
    const before = this.current();
    if (answers === before.answers) return;
    this.endLook();
    if (before.token !== null) this.services.device.disown(before.token);
    const dropped = before.answers.references.filter(
      (image) => !isLocal(image) && !answers.references.includes(image),
    );
    const removedReferences = [...before.removedReferences, ...dropped.map(({ id }) => id)];
    const changeTimes = timesOfChanges(before.changeTimes, before.answers, answers);
    this.update({ answers, removedReferences, changeTimes });
    this.keepOnDevice();
    this.schedule();
  }

  goTo(step: number): void {
    this.update({ step: clampStep(this.current().entry.mode, step) });
    this.keepOnDevice();
  }

  /**
   * Addresses the same answers to another recipient. A wanted post or flash design overrides some of them.
   */
  enter(entry: BriefEntry, { target, studio, source, answers: decided }: EntryContext): void {
    const before = this.current();
    const answers = { ...withoutSource(before.answers), ...decided };
    // If all questions are answered, only the recipient changes, so go to the last step.
    const missing = [...missingIn(before.entry.mode, before.answers), ...missingIn(entry.mode, answers)];
    const isReady = !source && !sameBriefEntry(entry, before.entry) && !missing.length;
    const step = isReady ? stepForMissing(entry.mode, []) : 0;
    this.update({ entry, step, target, studio, source, answers });
    this.refused.set(false);
    this.keepOnDevice();
    if (this.isDirty()) this.schedule(0);
  }

  /**
   * Uploads an image and adds it to the project. Resolves to false if that fails. Images are uploaded one
   * after the other: a new zone photo replaces the previous one, so a slow upload mustn't replace a later
   * choice.
   */
  attach(file: Blob, kind: ReferenceKind, name?: string): Promise<boolean> {
    this.endLook();
    // The client can see which images have arrived, so an earlier error is outdated.
    this.lostPicture = null;
    this.uploads.update((count) => count + 1);
    const fileName = name || (file instanceof File && file.name) || 'reference';
    const attached = this.attaching.then(() => this.upload(file, kind, fileName));
    this.attaching = attached;
    return attached;
  }

  /** Resolves once no image is being uploaded. */
  async attached(): Promise<void> {
    await this.attaching;
  }

  /** Returns why an image wasn't uploaded, and clears the error, so that the client sees it only once. */
  takeUploadProblem(): string | null {
    const problem = this.lostPicture;
    this.lostPicture = null;
    return problem;
  }

  private async upload(file: Blob, kind: ReferenceKind, name: string): Promise<boolean> {
    const { media, projects } = this.services;
    try {
      const { url } = await firstValueFrom(media.upload(file, 'reference', name));
      const token = await this.projectToken();
      this.takeReferences(await firstValueFrom(projects.addReference(token, { url, name, kind })));
      return true;
    } catch (error) {
      this.lostPicture = errorText(error, UPLOAD_FAILED_TEXT);
      return false;
    } finally {
      this.uploads.update((count) => count - 1);
    }
  }

  // Saving

  schedule(delay?: number): void {
    if (this.services.isBrowser && !this.isShelved) this.autosave.schedule(delay);
  }

  /** Saves now. Never rejects; resolves to null if nothing was saved. */
  flush(): Promise<Project | null> {
    return this.autosave.flush();
  }

  /**
   * Saves until there are no more changes, and rejects if that fails. Resolves to the same value as `flush`.
   */
  async settle(): Promise<Project | null> {
    const saved = await this.flush();
    if (!this.isUnsaved()) return saved;
    if (this.saveFailure !== null) throw this.saveFailure;
    // Something was changed while the rest was being saved.
    return this.settle();
  }

  /** Returns the project's token once all answers are saved. */
  async settledToken(): Promise<string> {
    this.endLook();
    await this.settle();
    return this.projectToken();
  }

  /** Saves all changes, and then loads those made elsewhere. Rejects if that fails. */
  async refresh(): Promise<void> {
    // The response to a save already contains the server's latest version.
    if (!(await this.settle())) await this.catchUp();
  }

  /** Loads the changes made elsewhere. */
  async catchUp(): Promise<void> {
    const { token } = this.current();
    if (token !== null) await this.autosave.inTurn(() => this.read(token));
  }

  /** Cancels the scheduled save, and resolves once no save is running. */
  async pause(): Promise<void> {
    this.autosave.cancel();
    await this.autosave.idle();
  }

  /** Stops saving this brief, because another one has replaced it. */
  shelve(): void {
    this.isShelved = true;
    this.autosave.cancel();
  }

  isDirty(): boolean {
    const hasChanges = Object.keys(this.unsavedAnswers()).length > 0;
    return hasChanges || !this.isEntrySaved() || this.current().removedReferences.length > 0;
  }

  /** False if the client has changed their city since the last save. */
  isOriginSaved(): boolean {
    const city = this.services.device.originCity();
    return city === null || city === this.current().originCity;
  }

  keepOnDevice(): void {
    if (!this.isShelved && !this.looking && !this.isSent())
      this.services.device.keepDraft({ ...this.current(), dirty: this.isDirty() });
  }

  /** Takes over the version that another tab has stored on the device. Each tab stays at its own step. */
  follow(copy: BriefDraftState): void {
    const { step, entry, answers } = this.current();
    const isMoved = !sameBriefEntry(entry, copy.entry);
    const isOther = isMoved || Object.keys(changesBetween(answers, copy.answers)).length > 0;
    this.current.set({ ...copy, step: clampStep(copy.entry.mode, step) });
    if (isMoved) this.move.set({ from: entry, to: copy.entry });
    if (isOther || !hasSamePictures(answers, copy.answers)) this.noteNews();
    this.isInTouch = false;
  }

  /**
   * Detaches the draft from a project that was deleted or belongs to another user. The answers are kept for a
   * new project, unless the old one belonged to an account:
   * - If another user has signed in, they mustn't see the answers.
   * - If the project was deleted, its owner did that on another device: the server itself only deletes drafts
   *   without an account. The answers are then kept only if there are unsaved changes.
   */
  private leaveProject(token: string, isGone: boolean): void {
    const { device } = this.services;
    const isLost = device.isOwned(token) && !(isGone && this.isDirty());
    const answers = withLocalPictures(this.answers());
    device.forget(token);
    if (isLost) this.current.set(emptyDraft());
    else this.update({ token: null, answers, removedReferences: [], saved: null, sent: null });
    this.keepOnDevice();
  }

  private unsavedAnswers(): DraftPatch {
    const { saved, answers } = this.current();
    return changesBetween(saved?.answers ?? emptyAnswers(), answers);
  }

  private isEntrySaved(): boolean {
    const { token, entry, saved } = this.current();
    // Without a project there is nothing to save: the recipient is sent when the project is created.
    if (!saved) return token === null;
    return saved.entry !== null && sameBriefEntry(entry, saved.entry);
  }

  private isUnsaved(): boolean {
    const hasNews = this.isDirty() || !this.isOriginSaved();
    const isKept = this.services.isBrowser && !this.looking && !this.isSent();
    return isKept && hasNews && isBegun(this.current());
  }

  /** Turns a preview into the brief in progress. */
  private endLook(): void {
    if (!this.looking) return;
    this.looking = false;
    this.services.device.setActiveToken(null);
  }

  private async save(isNewest = false): Promise<Project | null> {
    this.saving.set('saving');
    this.saveFailure = null;
    try {
      const token = await this.projectToken();
      if (!this.isInTouch) await this.read(token, isNewest);
      if (this.isSent()) return null;
      await this.settleReferences(token);
      const { entry, answers } = this.current();
      const originCity = this.services.device.originCity();
      const patch = {
        from: this.current().saved?.changedAt,
        ...this.unsavedAnswers(),
        ...(this.isEntrySaved() ? {} : contextPatch(entry)),
        ...(originCity && !this.isOriginSaved() && { origin: { city: originCity } }),
      };
      this.update({ sent: answers });
      this.keepOnDevice();
      const { imagesVersion } = this;
      const project = await firstValueFrom(this.services.projects.updateDraft(token, patch));
      if (originCity) this.update({ originCity });
      this.refused.set(false);
      const isAllTold = this.answers() === answers;
      this.takeIn(project, { entry, answers }, imagesVersion);
      // The server may have adjusted some answers. Treat them as saved, because it would adjust them again.
      if (isAllTold) this.update({ saved: savedBy(project, this.answers()) });
      this.saving.set(this.isDirty() ? 'saving' : 'saved');
      if (this.isDirty()) this.schedule();
      return project;
    } catch (error) {
      this.isInTouch = false;
      // The project was changed elsewhere since it was last loaded. Merge those changes, then try again.
      const isLate = errorCode(error) === 'STATE_CHANGED';
      if (isLate && !isNewest) return this.save(true);
      this.saveFailure = error;
      const status = httpStatus(error);
      this.refused.set(status === 409 && !isLate);
      const refusing = PROJECT_REFUSED.includes(status ?? 0) ? this.current().token : null;
      // Find out whether the project can still be edited.
      if (refusing !== null) await this.read(refusing).catch(() => undefined);
      this.saving.set('error');
      return null;
    } finally {
      this.keepOnDevice();
    }
  }

  /**
   * Loads and merges the server's version. `isNewest` is true if the changes here are newer than the
   * server's.
   */
  private async read(token: string, isNewest = false): Promise<void> {
    const { imagesVersion } = this;
    const news = this.news();
    try {
      const project = await firstValueFrom(this.services.projects.draft(token));
      this.takeIn(project, this.current().saved, imagesVersion, isNewest);
      // Other tabs read the changes from the device.
      if (news !== this.news()) this.keepOnDevice();
    } catch (error) {
      if (isMissingError(error)) this.leaveProject(token, httpStatus(error) === 404);
      throw error;
    }
  }

  /**
   * Merges the server's version. `known` is the last version that the device and the server had in common.
   * `imagesVersion` is the value of `this.imagesVersion` when the request was sent.
   */
  private takeIn(project: Project, known: SavedBrief | null, imagesVersion: number, isNewest = false): void {
    this.isInTouch = true;
    if (project.status !== 'DRAFT') {
      this.left.set(true);
      return;
    }
    const before = this.current();
    const isMoved = this.takeAddress(project, known);
    const read = answersFromProject(project, known?.answers);
    // Sizes set by a wanted post or design are more up to date here, unless the recipient has changed.
    const { hasFixedSize, sizeRange } = isMoved ? read : before.answers;
    const stored = { ...read, hasFixedSize, sizeRange };
    // Changes that have waited for a connection may be older than those stored on the server.
    const isNewer = (field: keyof ChangeTimes) =>
      isNewest || (before.changeTimes[field] ?? '') > project.changedAt;
    const merged = known
      ? mergedAnswers(before.answers, stored, known.answers, before.sent ?? undefined, isNewer)
      : before.answers;
    const references =
      imagesVersion === this.imagesVersion ? this.withOwnPictures(stored.references) : merged.references;
    const isNews = isMoved || merged !== before.answers || !hasSamePictures({ references }, merged);
    const answers = isNews ? { ...merged, hasFixedSize, sizeRange, references } : merged;
    this.update({ answers, saved: savedBy(project, stored), sent: null });
    if (isNews) this.noteNews();
  }

  /**
   * Takes over a recipient that was chosen on another device, unless it was changed here too. Returns whether
   * the recipient has changed.
   */
  private takeAddress(project: Project, known: SavedBrief | null): boolean {
    const { entry: from, step } = this.current();
    const address = addressOf(project);
    const to = address.entry;
    if (sameBriefEntry(from, to)) {
      if (address.target) this.update({ target: address.target });
      return false;
    }
    if (!known?.entry || !sameBriefEntry(from, known.entry)) return false;
    const sameStep = stepIndexOf(to.mode, stepIdAt(from.mode, step));
    this.update({ ...address, step: Math.max(0, sameStep) });
    this.move.set({ from, to });
    return true;
  }

  private noteNews(): void {
    this.changesElsewhere.update((count) => count + 1);
  }

  /**
   * Creates the project when it is first needed. Several callers share one project, even in different tabs.
   */
  private projectToken(): Promise<string> {
    const { token } = this.current();
    if (token !== null) return Promise.resolve(token);
    const { device } = this.services;
    return (this.creating ??= device
      .inTurn(() => this.createProject())
      .finally(() => (this.creating = null)));
  }

  private async createProject(): Promise<string> {
    const { projects, device } = this.services;
    const copy = device.draft();
    if (copy?.token && isSameBrief(copy, this.current())) {
      this.update({ token: copy.token, saved: copy.saved });
      return copy.token;
    }
    const { entry } = this.current();
    const originCity = device.originCity();
    const body = draftCreateBody(entry, originCity);
    const project = await firstValueFrom(projects.createDraft(body));
    const { publicToken: token } = project;
    this.isInTouch = true;
    const saved = { entry, answers: answersFromProject(project), changedAt: project.changedAt };
    this.update({ token, originCity, saved });
    device.remember(token);
    device.own(token);
    if (!this.isShelved) device.setActiveToken(token);
    this.keepOnDevice();
    return token;
  }

  /** Removes and adds the images whose changes the server doesn't have yet. */
  private async settleReferences(token: string): Promise<void> {
    const { projects } = this.services;
    for (const id of this.current().removedReferences) {
      this.noteOwnChange(await firstValueFrom(projects.removeReference(token, id)));
      const removedReferences = this.current().removedReferences.filter((other) => other !== id);
      this.update({ removedReferences });
    }
    for (const image of this.answers().references.filter(isLocal)) await this.attachAgain(token, image);
  }

  private async attachAgain(token: string, { id, url, name, kind }: ProjectReference): Promise<void> {
    try {
      const body = { url, name, kind };
      this.takeReferences(await firstValueFrom(this.services.projects.addReference(token, body)), id);
    } catch (error) {
      if (httpStatus(error) !== 400) throw error;
      // The server no longer has the image file and would refuse it every time.
      this.update({ answers: withoutReference(this.answers(), id) });
    }
  }

  /** `added` is the local id of an image that the server has just added. */
  private takeReferences(project: Project, added?: string): void {
    this.imagesVersion++;
    this.noteOwnChange(project);
    const references = this.withOwnPictures(answersFromProject(project).references, added);
    this.update({ answers: { ...this.answers(), references } });
    this.keepOnDevice();
    // The client has said meanwhile that there is no existing tattoo, so there can't be a photo of it.
    if (this.answers().hasExistingTattoo === false && references.some(({ kind }) => kind === 'ZONE_PHOTO')) {
      this.change(withExistingTattoo(this.answers(), false));
    }
  }

  /**
   * A changed image also updates the project's `changedAt`. If nothing else has changed, the new value is
   * kept here, so that the next save isn't refused as outdated.
   */
  private noteOwnChange(project: Project): void {
    // An added or removed image may change what the artist still requires.
    this.takeAddress(project, null);
    const { saved } = this.current();
    if (!saved) return;
    const stored = answersFromProject(project, saved.answers);
    const isNewer = project.changedAt > (saved.changedAt ?? '');
    const isOwn = !Object.keys(changesBetween(saved.answers, stored)).length;
    if (isNewer && isOwn) this.update({ saved: { ...saved, changedAt: project.changedAt } });
  }

  /** Returns the stored images without those removed here, and with those that still have to be added. */
  private withOwnPictures(stored: readonly ProjectReference[], added?: string): ProjectReference[] {
    const { answers, removedReferences } = this.current();
    return [
      ...stored.filter(({ id }) => !removedReferences.includes(id)),
      ...answers.references.filter((image) => isLocal(image) && image.id !== added),
    ];
  }

  private update(changes: Partial<BriefDraftState>): void {
    this.current.update((state) => ({ ...state, ...changes }));
  }
}

function addressOf(project: Project) {
  const { target, targetStudio: studio, source } = project;
  return { entry: entryFromProject(project), target: target && targetArtistOf(target), studio, source };
}

function savedBy(project: Project, answers: BriefAnswers): SavedBrief {
  const entry = entryFromProject(project);
  // If the recipient no longer exists, the brief is open to any artist. That still has to be saved.
  const isSame = entry.mode === modeFromEntryMode(project.entryMode);
  return { answers, entry: isSame ? entry : null, changedAt: project.changedAt };
}

type Pictures = Pick<BriefAnswers, 'references'>;

function hasSamePictures({ references }: Pictures, other: Pictures): boolean {
  const ids = other.references.map(({ id }) => id);
  return references.length === ids.length && references.every(({ id }, index) => id === ids[index]);
}

function isLocal({ id }: ProjectReference): boolean {
  return id.startsWith(LOCAL_ID);
}

/** Marks all images as still to be added to a project. */
function withLocalPictures(answers: BriefAnswers): BriefAnswers {
  const references = answers.references.map((image) =>
    isLocal(image) ? image : { ...image, id: LOCAL_ID + image.id },
  );
  return { ...answers, references };
}
