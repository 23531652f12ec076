import { computed, type Signal, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import type { DraftPatch, Project, ProjectReference, ReferenceKind } from '../../../../contract/projects.ts';
import type { MediaApi } from '../../core/api/media-api.ts';
import type { ProjectsApi } from '../../core/api/projects-api.ts';
import { errorCode, errorText, httpStatus, isMissingError } from '../../core/http.ts';
import type { BriefEntry } from '../../domain/brief-entry.ts';
import { UPLOAD_FAILED_TEXT } from '../../domain/image-files.ts';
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
  /** The client hasn't done anything in it yet. */
  readonly isLook?: boolean;
}

/** A picture that the current project doesn't have: it came along from one that is gone. */
const LOCAL_ID = 'local-';

/** The answers with which the server says that a project isn't ours to write to, or no longer. */
const PROJECT_REFUSED = [400, 403, 404];

/**
 * One brief in progress and its way to the server. It sends only what was changed here, and shows what was changed on
 * other devices meanwhile. Another brief is another object: whatever was still under way for this one ends here and
 * can't touch the next.
 */
export class BriefDraft {
  private readonly services: DraftServices;
  private readonly current = signal(emptyDraft());
  private readonly autosave = new Autosave(
    () => this.isUnsaved(),
    () => this.save(),
  );

  /** Nothing has failed since the server last answered. What has waited is held against what it has by now. */
  private isInTouch = false;
  /** Goes up with each answer about pictures: one that was asked for before knows less. */
  private pictureAnswers = 0;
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
  /** The target takes no briefs any more. */
  readonly isRefused = this.refused.asReadonly();
  readonly uploading = computed(() => this.uploads() > 0);
  /** Counts what came from elsewhere: a client who was about to send looks at that first. */
  readonly news = this.changesElsewhere.asReadonly();
  /** Another device has addressed it to somebody else. */
  readonly moved = this.move.asReadonly();
  /** It was sent, from another device or in another tab. */
  readonly isSent = this.left.asReadonly();
  /** What was written here and came too late for that. */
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

  /** The brief of a project that the server has just answered with. */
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
    if (before.token !== null) this.services.device.disown(before.token);
    const dropped = before.answers.references.filter(
      (picture) => !isLocal(picture) && !answers.references.includes(picture),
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

  /** The same answers for somebody else, but for what a post or a design has decided. */
  enter(entry: BriefEntry, { target, studio, source, answers: decided }: EntryContext): void {
    const before = this.current();
    const answers = { ...withoutSource(before.answers), ...decided };
    // Whoever has answered everything only chooses again whom it goes to.
    const missing = [...missingIn(before.entry.mode, before.answers), ...missingIn(entry.mode, answers)];
    const isReady = !source && !sameBriefEntry(entry, before.entry) && !missing.length;
    const step = isReady ? stepForMissing(entry.mode, []) : 0;
    this.update({ entry, step, target, studio, source, answers });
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
    // Whoever chooses one sees which have arrived before.
    this.lostPicture = null;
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

  /** Why a picture didn't arrive, for whoever tells the client: once. */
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

  /** Saves now. Never fails: a save that did answers null. */
  flush(): Promise<Project | null> {
    return this.autosave.flush();
  }

  /** Brings every change to the server, or fails with what is in the way. Answers like `flush`. */
  async settle(): Promise<Project | null> {
    const saved = await this.flush();
    if (!this.isUnsaved()) return saved;
    if (this.saveFailure !== null) throw this.saveFailure;
    // Something changed while the rest was being saved.
    return this.settle();
  }

  /** The token of the project with all answers in it. */
  async settledToken(): Promise<string> {
    this.endLook();
    await this.settle();
    return this.projectToken();
  }

  /** Shows what was changed elsewhere, after every change from here has arrived. Fails when that can't be. */
  async refresh(): Promise<void> {
    // A save is answered with all that the server has.
    if (!(await this.settle())) await this.catchUp();
  }

  /** Shows what was changed elsewhere. */
  async catchUp(): Promise<void> {
    const { token } = this.current();
    if (token !== null) await this.autosave.inTurn(() => this.read(token));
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
    const hasChanges = Object.keys(this.unsavedAnswers()).length > 0;
    return hasChanges || !this.isEntrySaved() || this.current().removedReferences.length > 0;
  }

  /** False when the client has said since that home is another city. */
  isOriginSaved(): boolean {
    const city = this.services.device.originCity();
    return city === null || city === this.current().originCity;
  }

  keepOnDevice(): void {
    if (!this.isShelved && !this.looking && !this.isSent())
      this.services.device.keepDraft({ ...this.current(), dirty: this.isDirty() });
  }

  /** Another tab writes the same brief, and keeps it on the device. Each stays at its own question. */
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
   * Its project is gone or somebody else's. The answers stay, for a new one, unless they belong to an account whose session
   * ended here before another one signed in, or their owner has deleted them on another device: the server itself deletes
   * only what guests have left lying.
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
    // A project is told of it when it is made.
    if (!saved) return token === null;
    return saved.entry !== null && sameBriefEntry(entry, saved.entry);
  }

  private isUnsaved(): boolean {
    const hasNews = this.isDirty() || !this.isOriginSaved();
    const isKept = this.services.isBrowser && !this.looking && !this.isSent();
    return isKept && hasNews && isBegun(this.current());
  }

  /** From now on this is the brief in progress. */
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
      const { pictureAnswers } = this;
      const project = await firstValueFrom(this.services.projects.updateDraft(token, patch));
      if (originCity) this.update({ originCity });
      this.refused.set(false);
      const isAllTold = this.answers() === answers;
      this.takeIn(project, { entry, answers }, pictureAnswers);
      // Whatever the server has made of it: told again, it would say the same.
      if (isAllTold) this.update({ saved: savedBy(project, this.answers()) });
      this.saving.set(this.isDirty() ? 'saving' : 'saved');
      if (this.isDirty()) this.schedule();
      return project;
    } catch (error) {
      this.isInTouch = false;
      // Changed elsewhere since the server was last heard: that is taken in first.
      const isLate = errorCode(error) === 'STATE_CHANGED';
      if (isLate && !isNewest) return this.save(true);
      this.saveFailure = error;
      const status = httpStatus(error);
      this.refused.set(status === 409 && !isLate);
      const refusing = PROJECT_REFUSED.includes(status ?? 0) ? this.current().token : null;
      // Finds out whether it can still be written to.
      if (refusing !== null) await this.read(refusing).catch(() => undefined);
      this.saving.set('error');
      return null;
    } finally {
      this.keepOnDevice();
    }
  }

  /** Shows what the server has by now. `isNewest` when nothing here has waited for that. */
  private async read(token: string, isNewest = false): Promise<void> {
    const { pictureAnswers } = this;
    const news = this.news();
    try {
      const project = await firstValueFrom(this.services.projects.draft(token));
      this.takeIn(project, this.current().saved, pictureAnswers, isNewest);
      // Other tabs look at whatever is written there.
      if (news !== this.news()) this.keepOnDevice();
    } catch (error) {
      if (isMissingError(error)) this.leaveProject(token, httpStatus(error) === 404);
      throw error;
    }
  }

  /** `known` is what both had before, `pictureAnswers` the count when the server was asked. */
  private takeIn(project: Project, known: SavedBrief | null, pictureAnswers: number, isNewest = false): void {
    this.isInTouch = true;
    if (project.status !== 'DRAFT') {
      this.left.set(true);
      return;
    }
    const before = this.current();
    const isMoved = this.takeAddress(project, known);
    const read = answersFromProject(project, known?.answers);
    // What a post or a design says about sizes was read here last.
    const { hasFixedSize, sizeRange } = isMoved ? read : before.answers;
    const stored = { ...read, hasFixedSize, sizeRange };
    // What has waited for a connection may be older than what was stored meanwhile.
    const isNewer = (field: keyof ChangeTimes) =>
      isNewest || (before.changeTimes[field] ?? '') > project.changedAt;
    const merged = known
      ? mergedAnswers(before.answers, stored, known.answers, before.sent ?? undefined, isNewer)
      : before.answers;
    const references =
      pictureAnswers === this.pictureAnswers ? this.withOwnPictures(stored.references) : merged.references;
    const isNews = isMoved || merged !== before.answers || !hasSamePictures({ references }, merged);
    const answers = isNews ? { ...merged, hasFixedSize, sizeRange, references } : merged;
    this.update({ answers, saved: savedBy(project, stored), sent: null });
    if (isNews) this.noteNews();
  }

  /** Whether another device has addressed it to somebody else. What was chosen here since counts more. */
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

  /** The project is made when it is first needed, and only once however many need it, in other tabs too. */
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

  /** Takes away and adds what the server hasn't heard of. */
  private async settleReferences(token: string): Promise<void> {
    const { projects } = this.services;
    for (const id of this.current().removedReferences) {
      this.noteOwnChange(await firstValueFrom(projects.removeReference(token, id)));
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
    this.pictureAnswers++;
    this.noteOwnChange(project);
    const references = this.withOwnPictures(answersFromProject(project).references, added);
    this.update({ answers: { ...this.answers(), references } });
    this.keepOnDevice();
    // The client said meanwhile that there is nothing to photograph.
    if (this.answers().hasExistingTattoo === false && references.some(({ kind }) => kind === 'ZONE_PHOTO')) {
      this.change(withExistingTattoo(this.answers(), false));
    }
  }

  /** A picture changes the project too. Where nothing else is new in it, the next save isn't late. */
  private noteOwnChange(project: Project): void {
    const { saved } = this.current();
    if (!saved) return;
    const stored = answersFromProject(project, saved.answers);
    const isNewer = project.changedAt > (saved.changedAt ?? '');
    const isOwn = !Object.keys(changesBetween(saved.answers, stored)).length;
    if (isNewer && isOwn) this.update({ saved: { ...saved, changedAt: project.changedAt } });
  }

  /** The stored pictures as they are here: without those taken away, with those that are still to be added. */
  private withOwnPictures(stored: readonly ProjectReference[], added?: string): ProjectReference[] {
    const { answers, removedReferences } = this.current();
    return [
      ...stored.filter(({ id }) => !removedReferences.includes(id)),
      ...answers.references.filter((picture) => isLocal(picture) && picture.id !== added),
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
  // Its target is gone: from now on it is open to any artist, which the server must hear.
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

/** The pictures are still to be added to a project. */
function withLocalPictures(answers: BriefAnswers): BriefAnswers {
  const references = answers.references.map((picture) =>
    isLocal(picture) ? picture : { ...picture, id: LOCAL_ID + picture.id },
  );
  return { ...answers, references };
}
