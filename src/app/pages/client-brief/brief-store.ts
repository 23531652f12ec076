import { HttpErrorResponse } from '@angular/common/http';
import { computed, DOCUMENT, inject, Injectable, linkedSignal, signal } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { MAX_REFERENCES, MAX_SELECTED_ARTISTS } from '../../../../contract/limits.ts';
import type {
  Match,
  Project,
  ReferenceKind,
  SendRequest,
  SendResult,
  SizeScope,
} from '../../../../contract/projects.ts';
import type { BudgetBand, DayPart, TimeWindow, Weekday } from '../../../../contract/shared.ts';
import { MediaApi } from '../../core/api/media-api.ts';
import { ProjectsApi } from '../../core/api/projects-api.ts';
import { PublicApi } from '../../core/api/public-api.ts';
import { ClosingPage } from '../../core/closing-page.ts';
import { errorCode, httpStatus } from '../../core/http.ts';
import { MissedFailures } from '../../core/missed-failures.ts';
import { newSecret, type Secret } from '../../core/new-secret.ts';
import { PlatformService } from '../../core/platform.ts';
import { RefreshCoordinator } from '../../core/refresh-coordinator.ts';
import { AuthService, SENDER_LEFT } from '../../core/session/auth.ts';
import type { BriefEntry } from '../../domain/brief-entry.ts';
import { ANYWHERE_KM } from '../../domain/brief-options.ts';
import { msg } from '../../domain/translate.ts';
import { OriginService } from '../client-discovery/origin.ts';
import {
  withDayToggled,
  withExistingTattoo,
  withMoodToggled,
  withoutReference,
  withoutZone,
  withoutZones,
  withQuickZone,
  withScope,
  withSize,
  withStyleToggled,
  withText,
  withTitle,
  withUnsureToggled,
  withZonePicked,
  withZoneSize,
} from './answer-changes.ts';
import type { BriefAnswers } from './brief-answers.ts';
import type { BriefContact } from './brief-contact.ts';
import { BriefDraft, type DraftServices } from './brief-draft.ts';
import { missingIn, missingText } from './brief-missing.ts';
import { stepIdAt, stepsOf, stepTitle } from './brief-steps.ts';
import { type ContextError, sameBriefEntry } from './brief-target.ts';
import { type BriefDraftState, DeviceProjects, emptyDraft, isBegun, isSameBrief } from './device-projects.ts';
import { contextErrorOf, type EntryContext, EntryContexts, NO_CONTEXT } from './entry-context.ts';
import { ProjectClaim } from './project-claim.ts';
import { buildSizeRows, type SizeRow } from './size-rows.ts';
import { stepStrip } from './step-strip.ts';
import { briefSummaryRows } from './summary-rows.ts';
import {
  budgetNote,
  conceptNote,
  findLabel,
  findNote,
  sourceLabel,
  sourceSpec,
  targetLine,
  targetWarnings,
  titlePlaceholder,
} from './wizard-texts.ts';

const PICTURE_LOST = new HttpErrorResponse({
  status: 409,
  error: { message: msg('Una foto non è arrivata: aggiungila di nuovo, oppure invia senza.') },
});

/** Only what the client gave: the server knows the rest. */
export type SenderContact = Partial<BriefContact>;

/**
 * The client's one brief in progress, for the life of the application: what was answered, whom it goes to and
 * what became of it. Pages read its signals and tell it what the client did.
 */
@Injectable({ providedIn: 'root' })
export class BriefStore {
  private readonly projects = inject(ProjectsApi);
  private readonly publicApi = inject(PublicApi);
  private readonly contexts = inject(EntryContexts);
  private readonly device = inject(DeviceProjects);
  private readonly claim = inject(ProjectClaim);
  private readonly auth = inject(AuthService);
  private readonly closing = inject(ClosingPage);
  private readonly missed = inject(MissedFailures);
  private readonly origin = inject(OriginService);
  private readonly isBrowser = inject(PlatformService).isBrowser;
  private readonly services: DraftServices = {
    projects: this.projects,
    media: inject(MediaApi),
    device: this.device,
    isBrowser: this.isBrowser,
  };

  private readonly draft = signal(new BriefDraft(this.services));
  private readonly loadingEntry = signal(false);
  private readonly entryError = signal<ContextError | null>(null);
  /** What was changed elsewhere asks for other artists too. */
  private readonly matchList = linkedSignal<number, readonly Match[] | null>({
    source: () => this.draft().news(),
    computation: () => null,
  });
  private readonly selection = signal<readonly string[]>([]);
  private readonly lastResult = signal<SendResult | null>(null);
  private readonly sendingNow = signal(false);
  private readonly reviewed = signal<BriefDraft | null>(null);

  private restoring?: Promise<void>;
  private entryLoads = 0;
  /**
   * Of the drafts that sent projects become, by the keys of these. Known before the server is asked: should its answer be lost,
   * nothing else leads to the brief. Whoever tries again means the same draft.
   */
  private readonly copyKeys = new Map<string, Secret>();

  // The brief

  readonly answers = computed(() => this.draft().answers());
  readonly entry = computed(() => this.draft().state().entry);
  readonly mode = computed(() => this.entry().mode);
  readonly target = computed(() => this.draft().state().target);
  readonly studio = computed(() => this.draft().state().studio);
  readonly source = computed(() => this.draft().state().source);
  /** Of the project on the server; null until there is one. */
  readonly token = computed(() => this.draft().state().token);
  /** There is an answer, or a project to keep it in. */
  readonly isBegun = computed(() => isBegun(this.draft().state()) && !this.isSent());
  readonly saveState = computed(() => this.draft().saveState());
  /** It has left from another device, or in another tab: here nothing changes it any more. */
  readonly isSent = computed(() => this.draft().isSent());
  readonly lateTexts = computed(() => this.draft().lateTexts());
  /** Goes up with each change from another device or tab. */
  readonly news = computed(() => this.draft().news());
  readonly moved = computed(() => this.draft().moved());
  /** What the client was about to send had changed elsewhere: they look at it first. */
  readonly isToReview = computed(() => this.reviewed() !== null && this.reviewed() === this.draft());
  readonly contextLoading = this.loadingEntry.asReadonly();
  /** Why the last entry failed, or why the brief's own target refuses it. */
  readonly contextError = computed(
    () => this.entryError() ?? (this.draft().isRefused() ? ('UNAVAILABLE' as const) : null),
  );
  readonly references = computed(() => this.answers().references.filter(({ kind }) => kind === 'REFERENCE'));
  readonly zonePhoto = computed(
    () => this.answers().references.find(({ kind }) => kind === 'ZONE_PHOTO') ?? null,
  );
  readonly canAddReference = computed(() => this.references().length < MAX_REFERENCES);
  readonly uploading = computed(() => this.draft().uploading());

  // Its steps

  readonly step = computed(() => this.draft().state().step);
  readonly steps = computed(() => stepsOf(this.mode()));
  readonly totalSteps = computed(() => this.steps().length);
  readonly stepId = computed(() => stepIdAt(this.mode(), this.step()));
  readonly stepTitle = computed(() => stepTitle(this.stepId()));
  readonly stepNumber = computed(() => this.step() + 1);
  readonly strip = computed(() => stepStrip(this.mode(), this.step()));
  readonly isLastStep = computed(() => this.stepNumber() === this.totalSteps());
  readonly isSummary = computed(() => this.stepId() === 'summary');

  // What is said about it

  readonly missing = computed(() => missingIn(this.mode(), this.answers()));
  readonly ready = computed(() => this.missing().length === 0);
  readonly missingText = computed(() => missingText(this.missing()));
  /** What the device doesn't know may have been said on another one. */
  readonly homeCity = computed(() => this.origin.located() ?? this.draft().state().originCity);
  readonly wantsNearby = computed(() => {
    const { radiusKm } = this.answers();
    return this.mode() === 'discovery' && radiusKm !== null && radiusKm < ANYWHERE_KM;
  });
  /** Near to what? */
  readonly lacksCity = computed(() => this.wantsNearby() && this.homeCity() === null);
  readonly targetName = computed(() => this.target()?.name ?? this.studio()?.name ?? '');
  readonly hasTarget = computed(() => this.mode() !== 'discovery' && this.targetName() !== '');
  readonly hasSource = computed(
    () => (this.mode() === 'wanted' || this.mode() === 'flash') && this.source() !== null,
  );
  readonly summaryRows = computed(() => briefSummaryRows(this.mode(), this.answers(), this.targetName()));
  readonly targetLine = computed(() => targetLine(this.mode(), this.targetName()));
  readonly sourceLabel = computed(() => sourceLabel(this.mode()));
  readonly sourceSpec = computed(() => sourceSpec(this.source()));
  readonly findLabel = computed(() => findLabel(this.mode(), this.targetName()));
  readonly findNote = computed(() => findNote(this.mode(), this.targetName()));
  readonly budgetNote = computed(() => budgetNote(this.mode(), this.targetName()));
  readonly conceptNote = computed(() => conceptNote(this.mode(), this.targetName()));
  readonly targetWarnings = computed(() => {
    const target = this.mode() === 'discovery' ? null : this.target();
    return target && this.isSummary() ? targetWarnings(target, this.answers(), this.mode()) : [];
  });
  readonly namePlaceholder = computed(() => titlePlaceholder(this.mode(), this.answers(), this.source()));

  // Results and sending

  /** Null until loaded, and again as soon as an answer changes. */
  readonly matches = this.matchList.asReadonly();
  /** In the order chosen. */
  readonly selectedArtistIds = this.selection.asReadonly();
  readonly canSelectMore = computed(() => this.selection().length < MAX_SELECTED_ARTISTS);
  /** Outlives the draft, for the page that confirms it. */
  readonly lastSent = this.lastResult.asReadonly();
  readonly sending = this.sendingNow.asReadonly();

  constructor() {
    this.auth.events.subscribe((event) => {
      if (event === 'signed-out') this.leaveAccount();
      else void this.claimForAccount();
    });
    // Whoever signed in on a page without briefs, or at Google, has been announced already.
    if (this.auth.user()) void this.claimForAccount();
    inject(RefreshCoordinator).begun.subscribe(() => this.matchList.set(null));
    this.device.written.subscribe(() => this.restoring && this.followTab());
    if (!this.isBrowser) return;
    // A phone that is laid aside stops counting: the next device must find what was typed last.
    const document = inject(DOCUMENT);
    document.addEventListener('visibilitychange', () => document.hidden && void this.flush());
  }

  // Drafts

  /** There is a draft to take up: until then nobody knows at which question the client is. */
  isOnDevice(): boolean {
    return this.device.draft() !== null || this.device.activeToken() !== null;
  }

  /** Takes up the draft that the device holds. Whatever changes the draft waits for it. */
  restore(): Promise<void> {
    if (!this.isBrowser) return Promise.resolve();
    return (this.restoring ??= this.takeUp());
  }

  /**
   * Shows what was changed on other devices, and tries again what couldn't be saved. Nobody waits for it, and a failure
   * waits for the next time.
   */
  async refresh(): Promise<void> {
    await this.restore();
    const draft = this.draft();
    const isKept = draft.state().token !== null || draft.saveState() === 'error';
    if (isKept && !this.sending()) await draft.refresh().catch(() => undefined);
  }

  /** Keeps the brief as it stands when it is already the one for this entry. */
  async enter(entry: BriefEntry): Promise<void> {
    const load = ++this.entryLoads;
    const isKnown = this.restoring !== undefined;
    await this.restoreFor(entry);
    if (load !== this.entryLoads) return;
    if (isKnown) void this.refresh();
    // Since it was last written here, another device has addressed it to somebody else.
    const moved = isKnown ? null : this.moved();
    if (moved && sameBriefEntry(entry, moved.from)) return;
    const isLoaded = entry.mode === 'discovery' || this.target() !== null || this.studio() !== null;
    if (!isLoaded || !sameBriefEntry(entry, this.entry())) return this.start(entry);
    // The client has come back from an entry that was still loading, or that failed.
    this.dropEntryLoad();
    this.entryError.set(null);
  }

  /**
   * Addresses the brief to somebody else. A post or a design decides some of the answers itself: it gets a brief of
   * its own, and the one in progress stays as it is.
   */
  async start(entry: BriefEntry): Promise<void> {
    if (!this.isBrowser) return;
    const load = ++this.entryLoads;
    await this.restoreFor(entry);
    if (load !== this.entryLoads) return;
    if (this.isSent()) this.reset();
    this.entryError.set(null);
    this.loadingEntry.set(entry.mode !== 'discovery');
    try {
      const context = entry.mode === 'discovery' ? NO_CONTEXT : await this.contexts.load(entry);
      const draft = await this.draftFor(context);
      if (load !== this.entryLoads) return;
      draft.enter(entry, context);
      if (draft !== this.draft()) this.draft().shelve();
      this.draft.set(draft);
      this.matchList.set(null);
    } catch (error) {
      if (load === this.entryLoads) this.entryError.set(contextErrorOf(error));
    } finally {
      if (load === this.entryLoads) this.loadingEntry.set(false);
    }
  }

  /**
   * Whether there is a brief that any artist may answer. One that the client has meanwhile addressed to a single
   * artist becomes that again.
   */
  async openToAll(): Promise<boolean> {
    const entry = { mode: 'discovery' } as const;
    await this.restoreFor(entry);
    const mode = this.mode();
    const isOpen =
      mode === 'discovery'
        ? this.isBegun()
        : mode === 'direct' && !missingIn(entry.mode, this.answers()).length;
    if (isOpen) await this.enter(entry);
    return isOpen;
  }

  /** An empty brief. The one in progress stays on the server; fails while that doesn't have all of it. */
  async startNew(): Promise<void> {
    await this.putAway();
    this.dropEntryLoad();
    this.reset();
  }

  /** Goes on with another draft. Fails, and keeps the one in progress, while that isn't saved. */
  async openDraft(token: string): Promise<Project> {
    await this.putAway();
    const project = await firstValueFrom(this.projects.draft(token));
    this.device.remember(token);
    if (project.status === 'DRAFT') {
      this.device.own(token);
      this.dropEntryLoad();
      // The artists were chosen for the other one.
      if (!this.isInProgress(token)) this.clearSelection();
      this.replaceDraft(BriefDraft.of(project, this.services));
    }
    return project;
  }

  /** A new draft with the answers and pictures of a project. Fails like `openDraft`. */
  async duplicate(token: string): Promise<Project> {
    await this.putAway();
    return this.goOnWith(await firstValueFrom(this.projects.duplicate(token)));
  }

  /**
   * Takes a sent project back and goes on with its brief under another key, for the same artists: the mails about it went to
   * a wrong address. Fails like `openDraft`, and leaves it as it is.
   */
  async takeBack({ publicToken: token, sent, entryMode }: Project): Promise<Project> {
    await this.putAway();
    // Browsers can't make one at unsafe addresses.
    const key = this.copyKeys.get(token) ?? (await newSecret().catch(() => null));
    if (key) {
      this.copyKeys.set(token, key);
      this.device.remember(key.hash);
      this.device.own(key.hash);
    }
    const answer = firstValueFrom(this.projects.takeBack(token, { secret: key?.secret }));
    const made = answer.catch(async (error: unknown) => {
      // Whoever is there now isn't the one who asked for it.
      if (!key || error === SENDER_LEFT) throw error;
      // Only the answer may be lost, of this try or an earlier one: then the draft is there.
      const draft = await firstValueFrom(this.projects.draft(key.hash)).catch(() => null);
      if (draft?.status !== 'DRAFT') throw error;
      return draft;
    });
    const copy = this.goOnWith(await made);
    this.device.forget(token);
    if (entryMode === 'DISCOVERY') this.selection.set(sent?.artists.map(({ id }) => id) ?? []);
    return copy;
  }

  async deleteDraft(token: string): Promise<void> {
    if (this.closing.isNow) {
      this.projects.deleteDraft(token).subscribe({ error: () => undefined });
      this.forgetDraft(token);
      return;
    }
    const draft = this.draft();
    const isCurrent = this.isInProgress(token);
    if (isCurrent) await draft.pause();
    try {
      await firstValueFrom(this.projects.deleteDraft(token));
    } catch (error) {
      if (httpStatus(error) !== 404) {
        if (isCurrent) draft.schedule();
        throw error;
      }
    }
    this.forgetDraft(token);
  }

  /** Saves now what is unsaved. Never fails: a save that did answers null. */
  flush(): Promise<Project | null> {
    return this.draft().flush();
  }

  // Steps

  goTo(step: number): void {
    this.draft().goTo(step);
  }

  next(): void {
    this.goTo(this.step() + 1);
  }

  /** False on the first step. */
  previous(): boolean {
    if (this.step() === 0) return false;
    this.goTo(this.step() - 1);
    return true;
  }

  // Answers

  pickZone(slug: string, regionId: string): void {
    this.change(withZonePicked(this.answers(), slug, regionId));
  }

  removeZone(slug: string): void {
    this.change(withoutZone(this.answers(), slug));
  }

  clearZones(): void {
    this.change(withoutZones(this.answers()));
  }

  pickQuickZone(slug: string): void {
    this.change(withQuickZone(this.answers(), slug));
  }

  setScope(scope: SizeScope): void {
    this.change(withScope(this.answers(), scope));
  }

  setSize(cm: number): void {
    this.change(withSize(this.answers(), cm));
  }

  setZoneSize(slug: string, cm: number): void {
    this.change(withZoneSize(this.answers(), slug, cm));
  }

  /** `focusZone` is the one whose row stands open. */
  sizeRows(focusZone: string | null = null): SizeRow[] {
    return buildSizeRows(this.answers(), focusZone);
  }

  toggleStyle(slug: string): void {
    this.change(withStyleToggled(this.answers(), slug));
  }

  toggleUnsure(): void {
    this.change(withUnsureToggled(this.answers()));
  }

  /** What the button of a style's own sheet does. */
  applyStyleInfo(slug: string): void {
    this.toggleStyle(slug);
  }

  toggleMood(slug: string): void {
    this.change(withMoodToggled(this.answers(), slug));
  }

  setBudget(budgetBand: BudgetBand | null): void {
    this.change({ ...this.answers(), budgetBand });
  }

  setTiming(timeWindow: TimeWindow | null): void {
    this.change({ ...this.answers(), timeWindow });
  }

  decideLater(): void {
    this.setTiming('FLEXIBLE');
    this.next();
  }

  togglePrefDay(day: Weekday): void {
    this.change(withDayToggled(this.answers(), day));
  }

  setPrefTime(prefTime: DayPart | null): void {
    this.change({ ...this.answers(), prefTime });
  }

  setTravel(radiusKm: BriefAnswers['radiusKm']): void {
    this.change({ ...this.answers(), radiusKm });
  }

  setConcept(text: string): void {
    this.change(withText(this.answers(), 'conceptText', text));
  }

  setNotes(text: string): void {
    this.change(withText(this.answers(), 'notes', text));
  }

  /** The only answer that says nothing about which artists fit. */
  setTitle(text: string): void {
    this.draft().change(withTitle(this.answers(), text));
  }

  setExistingTattoo(hasExistingTattoo: boolean | null): void {
    this.change(withExistingTattoo(this.answers(), hasExistingTattoo));
  }

  /** Answers that were given on another way to send the brief. */
  takeOut(answers: Partial<BriefAnswers>): void {
    this.change({ ...this.answers(), ...answers });
  }

  // Pictures

  /** False when the picture didn't arrive, or there is no room for it. */
  addReference(file: Blob, name?: string): Promise<boolean> {
    return this.canAddReference() ? this.attach(file, 'REFERENCE', name) : Promise.resolve(false);
  }

  takeUploadProblem(): string | null {
    return this.draft().takeUploadProblem();
  }

  setZonePhoto(file: Blob, name?: string): Promise<boolean> {
    return this.attach(file, 'ZONE_PHOTO', name);
  }

  private async attach(file: Blob, kind: ReferenceKind, name?: string): Promise<boolean> {
    const [draft, person] = [this.draft(), this.auth.person()];
    const isAdded = await draft.attach(file, kind, name);
    // Another brief has taken its place: neither its question nor its sending will say so.
    const problem = draft === this.draft() ? null : draft.takeUploadProblem();
    if (problem && person === this.auth.person()) this.missed.tell(() => problem);
    return isAdded;
  }

  /** Gone from the device at once. Until it is gone from the server too, the brief can't be sent. */
  async removeReference(id: string): Promise<void> {
    this.draft().change(withoutReference(this.answers(), id));
    await this.flush();
  }

  // Results and sending

  async loadMatches(): Promise<readonly Match[]> {
    const loaded = this.matches();
    const draft = this.draft();
    if (loaded && draft.isOriginSaved()) return loaded;
    if (!isBegun(draft.state())) return [];
    const token = await draft.settledToken();
    const { answers, originCity } = draft.state();
    const matches = await firstValueFrom(this.projects.matches(token));
    // An answer or a city that changed meanwhile asks for other artists.
    if (answers === this.answers() && originCity === draft.state().originCity) {
      this.matchList.set(matches);
      const found = new Set(matches.map(({ artist }) => artist.id));
      this.selection.update((ids) => ids.filter((id) => found.has(id)));
    }
    return matches;
  }

  toggleArtist(id: string): void {
    const ids = this.selection();
    if (ids.includes(id)) this.selection.set(ids.filter((other) => other !== id));
    else if (this.canSelectMore()) this.selection.set([...ids, id]);
  }

  clearSelection(): void {
    this.selection.set([]);
  }

  /**
   * Sends the brief to its artist, or an open one to the artists selected. Null: it was changed elsewhere since the
   * `seen` news, or has been sent, and the client looks at that first.
   */
  send(contact: SenderContact = {}, seen = this.news()): Promise<SendResult | null> {
    return this.whileSending(seen, async (token) => {
      const artists = this.mode() === 'discovery' ? { artistIds: [...this.selection()] } : {};
      const body = { ...artists, ...contactFields(contact) };
      const result = await firstValueFrom(this.projects.send(token, body));
      if (contact.email) this.device.noteSentTo(token, contact.email);
      this.lastResult.set(result);
      return result;
    });
  }

  /** Sends the brief to its studio: to one of its members, or to the desk. Null as with `send`. */
  async sendToStudio(contact: SenderContact = {}): Promise<{ assigned: boolean } | null> {
    const studio = this.studio();
    const entry = this.entry();
    if (!studio || entry.mode !== 'studio') throw new Error('BRIEF_NO_STUDIO');
    return this.whileSending(this.news(), async (token) => {
      const body = { projectToken: token, memberId: entry.memberId ?? null, ...contactFields(contact) };
      const { assigned } = await firstValueFrom(this.publicApi.sendStudioIntake(studio.slug, body));
      if (contact.email) this.device.noteSentTo(token, contact.email);
      this.lastResult.set(await this.resultOfStudio(token));
      return { assigned };
    });
  }

  // Projects of this device

  /** Newest first. */
  knownTokens(): string[] {
    return this.device.tokens();
  }

  rememberToken(token: string): void {
    this.device.remember(token);
  }

  /** Hands what was begun or sent without an account to the one now signed in. Answers how many projects. */
  claimForAccount(): Promise<number> {
    return this.claim.forAccount();
  }

  /** The device has forgotten by now what belongs to the account. */
  private leaveAccount(): void {
    this.lastResult.set(null);
    if (this.draft().isLook()) this.restoring = this.leaveLook();
    const token = this.token();
    if (token !== null && !this.knownTokens().includes(token)) this.reset();
  }

  /** Whoever has only looked at a design or a post goes on with the brief from before. */
  private async restoreFor({ mode }: BriefEntry): Promise<void> {
    await this.restore();
    if (mode === 'flash' || mode === 'wanted' || !this.draft().isLook()) return;
    this.restoring = this.leaveLook();
    await this.restoring;
  }

  private leaveLook(): Promise<void> {
    this.draft().shelve();
    this.draft.set(new BriefDraft(this.services));
    return this.takeUp();
  }

  /** From one design to the next it stays the same brief, or each look would leave another. */
  private async draftFor({ source }: EntryContext): Promise<BriefDraft> {
    if (!source || this.source()) return this.draft();
    await this.putAway();
    return this.draft().look();
  }

  /** Also while the client only looks at something else. */
  private isInProgress(token: string): boolean {
    return token === (this.draft().isLook() ? this.device.activeToken() : this.token());
  }

  private async takeUp(): Promise<void> {
    await this.device.init();
    const copy = this.device.draft();
    const token = copy?.token ?? this.device.activeToken();
    const { entry, answers } = emptyDraft();
    const draft = new BriefDraft(
      this.services,
      copy ?? { ...emptyDraft(), token, saved: { entry, answers } },
    );
    this.draft.set(draft);
    if (token === null) return;
    // Without an answer the client goes on with what the device has.
    await draft.catchUp().catch(() => undefined);
    if (draft.isDirty()) draft.schedule(0);
  }

  /** Another tab has written a brief, or put it away. */
  private followTab(): void {
    const draft = this.draft();
    if (draft.isLook()) return;
    const copy = this.device.draft();
    if (!copy) void this.refresh();
    else if (isSameBrief(copy, draft.state()) || this.isBegunFor(copy)) draft.follow(copy);
  }

  /** What has just been begun in another tab goes on in one that was opened for the same and is still empty. */
  private isBegunFor(copy: BriefDraftState): boolean {
    const here = this.draft().state();
    return copy.token === null && isBegun(copy) && !isBegun(here) && sameBriefEntry(copy.entry, here.entry);
  }

  /** Brings the draft in progress to the server, so that another can take its place on the device. */
  private async putAway(): Promise<void> {
    await this.restore();
    const draft = this.draft();
    await draft.flush();
    // Whom it was meant for takes no briefs any more. Open to anybody, it can still be kept.
    if (draft.isRefused()) draft.enter({ mode: 'discovery' }, NO_CONTEXT);
    await draft.settle();
  }

  private change(answers: BriefAnswers): void {
    if (answers === this.answers()) return;
    this.matchList.set(null);
    this.draft().change(answers);
  }

  private goOnWith(copy: Project): Project {
    this.device.own(copy.publicToken);
    this.dropEntryLoad();
    this.entryError.set(null);
    this.clearSelection();
    this.replaceDraft(BriefDraft.of(copy, this.services));
    return copy;
  }

  private dropEntryLoad(): void {
    this.entryLoads++;
    this.loadingEntry.set(false);
  }

  private forgetDraft(token: string): void {
    const isCurrent = this.isInProgress(token);
    this.device.forget(token);
    if (isCurrent) this.reset();
  }

  private reset(): void {
    this.entryError.set(null);
    this.clearSelection();
    this.replaceDraft(new BriefDraft(this.services));
  }

  private replaceDraft(draft: BriefDraft): void {
    const { token } = draft.state();
    this.draft().shelve();
    this.draft.set(draft);
    this.matchList.set(null);
    if (token !== null) this.device.remember(token);
    this.device.setActiveToken(token);
    draft.keepOnDevice();
  }

  /**
   * `send` gets the token of the finished project, once it is certain that its client has seen all of it. Only when it
   * succeeds does the brief make room for the next.
   */
  private async whileSending<T>(seen: number, send: (token: string) => Promise<T>): Promise<T | null> {
    const draft = this.draft();
    this.sendingNow.set(true);
    this.reviewed.set(null);
    try {
      await draft.attached();
      // The client may have left the question before the picture was lost.
      if (draft.takeUploadProblem()) throw PICTURE_LOST;
      await draft.refresh();
      if (draft.isSent()) return null;
      if (draft.news() !== seen) {
        this.reviewed.set(draft);
        return null;
      }
      const result = await send(await draft.settledToken());
      if (draft === this.draft()) this.reset();
      return result;
    } catch (error) {
      // One of the artists may take no projects any more.
      if (errorCode(error) === 'TARGET_CLOSED') this.matchList.set(null);
      throw error;
    } finally {
      this.sendingNow.set(false);
    }
  }

  private async resultOfStudio(token: string): Promise<SendResult | null> {
    try {
      const project = await firstValueFrom(this.projects.draft(token));
      return { sent: 1, artists: project.sent?.artists ?? [], project };
    } catch {
      return null;
    }
  }
}

function contactFields({ name, email, phone }: SenderContact): SendRequest {
  return {
    ...(name && { contactName: name }),
    ...(email && { contactEmail: email }),
    ...(phone && { contactPhone: phone }),
  };
}
