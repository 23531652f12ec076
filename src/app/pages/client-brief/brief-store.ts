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
import { ProjectsApi } from '../../core/api/projects-api.ts';
import { PublicApi } from '../../core/api/public-api.ts';
import { newSecret, type Secret } from '../../core/device/new-secret.ts';
import { PlatformService } from '../../core/device/platform.ts';
import { GlobalErrors } from '../../core/frame/global-errors.ts';
import { errorCode, httpStatus } from '../../core/http/http.ts';
import { UnloadQueue } from '../../core/http/unload-queue.ts';
import { MediaApi } from '../../core/pictures/media-api.ts';
import { RefreshCoordinator } from '../../core/pull-to-refresh/refresh-coordinator.ts';
import { AuthService, USER_CHANGED } from '../../core/session/auth.ts';
import type { BriefEntry } from '../../domain/brief/brief-entry.ts';
import { ANYWHERE_KM } from '../../domain/brief/brief-options.ts';
import { msg } from '../../domain/translate.ts';
import { OriginService } from '../client-discovery/origin.ts';
import {
  withDayToggled,
  withExistingTattoo,
  withMoodToggled,
  withOnlyZone,
  withoutReference,
  withoutZone,
  withoutZones,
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
  sourceLabel,
  sourceSpec,
  findLabel,
  findNote,
  targetLine,
  targetWarnings,
  titlePlaceholder,
} from './wizard-texts.ts';

const PICTURE_LOST = new HttpErrorResponse({
  status: 409,
  error: { message: msg('Una foto non è arrivata: aggiungila di nuovo, oppure invia senza.') },
});

/** Only the fields that the client has filled in. The server knows the others. */
export type SenderContact = Partial<BriefContact>;

/**
 * The client's brief in progress: its answers, its recipient and the results. There is one for the whole app.
 * Pages read its signals and call its methods.
 */
@Injectable({ providedIn: 'root' })
export class BriefStore {
  private readonly projects = inject(ProjectsApi);
  private readonly publicApi = inject(PublicApi);
  private readonly contexts = inject(EntryContexts);
  private readonly device = inject(DeviceProjects);
  private readonly claim = inject(ProjectClaim);
  private readonly auth = inject(AuthService);
  private readonly unload = inject(UnloadQueue);
  private readonly globalErrors = inject(GlobalErrors);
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
  /** Reset when the brief is changed elsewhere, because other artists may match. */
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
   * Secrets of the drafts that replace withdrawn projects, by the projects' tokens. They are created before
   * the request, so that the draft can be found even if the response is lost. A retry uses the same secret.
   */
  private readonly copyKeys = new Map<string, Secret>();

  // The brief

  readonly answers = computed(() => this.draft().answers());
  readonly entry = computed(() => this.draft().state().entry);
  readonly mode = computed(() => this.entry().mode);
  readonly target = computed(() => this.draft().state().target);
  readonly studio = computed(() => this.draft().state().studio);
  readonly source = computed(() => this.draft().state().source);
  /** Token of the project on the server. Null until the project is created. */
  readonly token = computed(() => this.draft().state().token);
  /** Whether the client has begun a brief that hasn't been sent yet. */
  readonly isBegun = computed(() => isBegun(this.draft().state()) && !this.isSent());
  readonly saveState = computed(() => this.draft().saveState());
  /** Whether the brief was sent from another device or tab. It can no longer be changed here. */
  readonly isSent = computed(() => this.draft().isSent());
  readonly lateTexts = computed(() => this.draft().lateTexts());
  /** Incremented with each change from another device or tab. */
  readonly news = computed(() => this.draft().news());
  readonly moved = computed(() => this.draft().moved());
  /**
   * Whether sending was stopped because the brief has changed elsewhere. The client has to review it first.
   */
  readonly isToReview = computed(() => this.reviewed() !== null && this.reviewed() === this.draft());
  readonly contextLoading = this.loadingEntry.asReadonly();
  /** Why the recipient couldn't be loaded, or doesn't accept the brief. */
  readonly contextError = computed(
    () => this.entryError() ?? (this.draft().isRefused() ? ('UNAVAILABLE' as const) : null),
  );
  readonly references = computed(() => this.answers().references.filter(({ kind }) => kind === 'REFERENCE'));
  readonly zonePhoto = computed(
    () => this.answers().references.find(({ kind }) => kind === 'ZONE_PHOTO') ?? null,
  );
  readonly canAddReference = computed(() => this.references().length < MAX_REFERENCES);
  readonly uploading = computed(() => this.draft().uploading());

  // Steps of the wizard

  readonly step = computed(() => this.draft().state().step);
  readonly steps = computed(() => stepsOf(this.mode()));
  readonly totalSteps = computed(() => this.steps().length);
  readonly stepId = computed(() => stepIdAt(this.mode(), this.step()));
  readonly stepTitle = computed(() => stepTitle(this.stepId()));
  readonly stepNumber = computed(() => this.step() + 1);
  readonly strip = computed(() => stepStrip(this.mode(), this.step()));
  readonly isSummary = computed(() => this.stepId() === 'summary');

  // Derived texts and checks

  readonly missing = computed(() => missingIn(this.mode(), this.answers()));
  readonly ready = computed(() => this.missing().length === 0);
  readonly missingText = computed(() => missingText(this.missing()));
  /** Falls back to the draft's city, which the client may have chosen on another device. */
  readonly homeCity = computed(() => this.origin.located() ?? this.draft().state().originCity);
  readonly wantsNearby = computed(() => {
    const { radiusKm } = this.answers();
    return this.mode() === 'discovery' && radiusKm !== null && radiusKm < ANYWHERE_KM;
  });
  /** The client wants artists nearby, but hasn't said where. */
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

  /** The matching artists. Null until loaded, and again after an answer has changed. */
  readonly matches = this.matchList.asReadonly();
  /** In the order in which they were selected. */
  readonly selectedArtistIds = this.selection.asReadonly();
  readonly canSelectMore = computed(() => this.selection().length < MAX_SELECTED_ARTISTS);
  /** Kept after the draft is reset, for the confirmation page. */
  readonly lastSent = this.lastResult.asReadonly();
  readonly sending = this.sendingNow.asReadonly();

  constructor() {
    this.auth.events.subscribe((event) => {
      if (event === 'signed-out') this.leaveAccount();
      else void this.claimForAccount();
    });
    // The user may have signed in before this store was created, so there won't be an event.
    if (this.auth.user()) void this.claimForAccount();
    inject(RefreshCoordinator).begun.subscribe(() => this.matchList.set(null));
    this.device.written.subscribe(() => this.restoring && this.followTab());
    if (!this.isBrowser) return;
    // Phones suspend timers in the background. Save now, so that other devices get the latest changes.
    const document = inject(DOCUMENT);
    document.addEventListener('visibilitychange', () => document.hidden && void this.flush());
  }

  // Drafts

  /** Whether the device has a draft. Until it is restored, the client's current step isn't known. */
  isOnDevice(): boolean {
    return this.device.draft() !== null || this.device.activeToken() !== null;
  }

  /** Restores the draft from the device. Methods that reload or replace the draft wait for this. */
  restore(): Promise<void> {
    if (!this.isBrowser) return Promise.resolve();
    return (this.restoring ??= this.takeUp());
  }

  /**
   * Loads changes from other devices, and retries a failed save. Errors are ignored, because the next call
   * tries again.
   */
  async refresh(): Promise<void> {
    await this.restore();
    const draft = this.draft();
    const isKept = draft.state().token !== null || draft.saveState() === 'error';
    if (isKept && !this.sending()) await draft.refresh().catch(() => undefined);
  }

  /** Opens the wizard for a recipient. If the brief is already addressed to them, it stays as it is. */
  async enter(entry: BriefEntry): Promise<void> {
    const load = ++this.entryLoads;
    const isKnown = this.restoring !== undefined;
    await this.restoreFor(entry);
    if (load !== this.entryLoads) return;
    if (isKnown) void this.refresh();
    // The recipient was changed on another device, so ignore the earlier one in this URL.
    const moved = isKnown ? null : this.moved();
    if (moved && sameBriefEntry(entry, moved.from)) return;
    const isLoaded = entry.mode === 'discovery' || this.target() !== null || this.studio() !== null;
    if (!isLoaded || !sameBriefEntry(entry, this.entry())) return this.start(entry);
    // The client has returned from a recipient that was still loading, or failed to load.
    this.dropEntryLoad();
    this.entryError.set(null);
  }

  /**
   * Addresses the brief to another recipient. Wanted posts and flash designs decide some of the answers, so
   * they get a separate draft, and the current one stays unchanged.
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
   * Removes the recipient from a complete brief for a single artist. Returns whether there is now a brief
   * that is open to all artists.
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

  /** Starts an empty brief. Rejects if the current one can't be saved. */
  async startNew(): Promise<void> {
    await this.putAway();
    this.dropEntryLoad();
    this.reset();
  }

  /** Switches to another draft. Rejects if the current one can't be saved, and then keeps it open. */
  async openDraft(token: string): Promise<Project> {
    await this.putAway();
    const project = await firstValueFrom(this.projects.draft(token));
    this.device.remember(token);
    if (project.status === 'DRAFT') {
      this.device.own(token);
      this.dropEntryLoad();
      // The artists were selected for the other draft.
      if (!this.isInProgress(token)) this.clearSelection();
      this.replaceDraft(BriefDraft.of(project, this.services));
    }
    return project;
  }

  /** Creates a draft with the answers and images of a project. Rejects like `openDraft`. */
  async duplicate(token: string): Promise<Project> {
    await this.putAway();
    return this.goOnWith(await firstValueFrom(this.projects.duplicate(token)));
  }

  /**
   * Withdraws a project that was sent with a wrong email address, and continues with a copy of its brief for
   * the same artists. Rejects like `openDraft`, and then leaves the project as it is.
   */
  async takeBack({ publicToken: token, sent, entryMode }: Project): Promise<Project> {
    await this.putAway();
    // `newSecret` fails in insecure contexts (plain HTTP).
    const key = this.copyKeys.get(token) ?? (await newSecret().catch(() => null));
    if (key) {
      this.copyKeys.set(token, key);
      this.device.remember(key.hash);
      this.device.own(key.hash);
    }
    const answer = firstValueFrom(this.projects.takeBack(token, { secret: key?.secret }));
    const made = answer.catch(async (error: unknown) => {
      // A different user is signed in by now.
      if (!key || error === USER_CHANGED) throw error;
      // If only the response was lost, now or in an earlier attempt, the new draft exists.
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
    if (this.unload.isClosing) {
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

  /** Saves now. Never rejects; resolves to null if nothing was saved. */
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

  /** Returns false on the first step. */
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
    this.change(withOnlyZone(this.answers(), slug));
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

  /** `focusZone` is the zone whose row is expanded. */
  sizeRows(focusZone: string | null = null): SizeRow[] {
    return buildSizeRows(this.answers(), focusZone);
  }

  toggleStyle(slug: string): void {
    this.change(withStyleToggled(this.answers(), slug));
  }

  toggleUnsure(): void {
    this.change(withUnsureToggled(this.answers()));
  }

  /** Called by the button in a style's info sheet. */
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

  /** Keeps the matches, because the title is the only answer that doesn't affect them. */
  setTitle(text: string): void {
    this.draft().change(withTitle(this.answers(), text));
  }

  setExistingTattoo(hasExistingTattoo: boolean | null): void {
    this.change(withExistingTattoo(this.answers(), hasExistingTattoo));
  }

  /** Resets answers that were given for another recipient. `answers` holds their empty values. */
  takeOut(answers: Partial<BriefAnswers>): void {
    this.change({ ...this.answers(), ...answers });
  }

  // Images

  /** Resolves to false if the upload fails or there are already too many images. */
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
    // Another brief is open by now, so neither the wizard nor sending would report the problem.
    const problem = draft === this.draft() ? null : draft.takeUploadProblem();
    if (problem && person === this.auth.person()) this.globalErrors.show(() => problem);
    return isAdded;
  }

  /**
   * Removes the image from this device at once. Until the server has removed it too, the brief can't be sent.
   */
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
    // Ignore a stale response: the answers or the city changed while it was in flight.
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

  private clearSelection(): void {
    this.selection.set([]);
  }

  /**
   * Sends the brief to its artist, or to the selected artists. Resolves to null if it was already sent, or if
   * `news` no longer equals `seen`: the client then has to review the changes first.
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

  /**
   * Sends the brief to a studio, either to one of its members or to its desk. Resolves to null in the
   * same cases as `send`.
   */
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

  // Projects on this device

  /** Newest first. */
  knownTokens(): string[] {
    return this.device.tokens();
  }

  rememberToken(token: string): void {
    this.device.remember(token);
  }

  /** Adds this device's anonymous projects to the signed-in client's account. Returns how many were added. */
  claimForAccount(): Promise<number> {
    return this.claim.forAccount();
  }

  /**
   * Called after sign-out, when the account's projects have been removed from the device. Resets the draft if
   * it was one of them.
   */
  private leaveAccount(): void {
    this.lastResult.set(null);
    if (this.draft().isLook()) this.restoring = this.leaveLook();
    const token = this.token();
    if (token !== null && !this.knownTokens().includes(token)) this.reset();
  }

  /** Returns to the brief in progress if the client had only looked at a flash design or wanted post. */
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

  /**
   * Returns the draft to use for a recipient. A wanted post or flash design gets a new one, unless the
   * current draft is already for one.
   */
  private async draftFor({ source }: EntryContext): Promise<BriefDraft> {
    if (!source || this.source()) return this.draft();
    await this.putAway();
    return this.draft().look();
  }

  /** Whether the token is that of the brief in progress, even while a preview is shown. */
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
    // Without a response, the client continues with the version on the device.
    await draft.catchUp().catch(() => undefined);
    if (draft.isDirty()) draft.schedule(0);
  }

  /** Called when another tab has stored a draft on the device or removed it. */
  private followTab(): void {
    const draft = this.draft();
    if (draft.isLook()) return;
    const copy = this.device.draft();
    if (!copy) void this.refresh();
    else if (isSameBrief(copy, draft.state()) || this.isBegunFor(copy)) draft.follow(copy);
  }

  /**
   * Whether to continue a brief here that was just started in another tab. The brief open here must still be
   * empty and have the same recipient.
   */
  private isBegunFor(copy: BriefDraftState): boolean {
    const here = this.draft().state();
    return copy.token === null && isBegun(copy) && !isBegun(here) && sameBriefEntry(copy.entry, here.entry);
  }

  /** Saves the current draft on the server, so that another one can replace it on the device. */
  private async putAway(): Promise<void> {
    await this.restore();
    const draft = this.draft();
    await draft.flush();
    // The recipient no longer accepts briefs. Without a recipient, the draft can still be saved.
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
   * Calls `send` with the project's token once everything is saved and the client has seen all changes made
   * elsewhere. Resets the draft only if that succeeds.
   */
  private async whileSending<T>(seen: number, send: (token: string) => Promise<T>): Promise<T | null> {
    const draft = this.draft();
    this.sendingNow.set(true);
    this.reviewed.set(null);
    try {
      await draft.attached();
      // The client may have left the step before the upload failed.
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
      // One of the artists may no longer accept projects.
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
