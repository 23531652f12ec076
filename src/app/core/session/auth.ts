import { HttpClient, HttpErrorResponse } from '@angular/common/http';
import { computed, DOCUMENT, inject, Injectable, Injector, signal, untracked } from '@angular/core';
import { firstValueFrom, type Observable, Subject, tap } from 'rxjs';
import type {
  AuthResponse,
  GoogleSessionBody,
  RefreshBody,
  RegisterRequest,
  SessionProbe,
  User,
} from '../../../../contract/auth.ts';
import type { StudioMembership } from '../../../../contract/studios.ts';
import { givenUpAfter, httpStatus, isUnansweredError, WITHOUT_KEY } from '../http.ts';
import { API_BASE, PlatformService } from '../platform.ts';
import { RETURN_PARAM, safeReturnPath } from '../navigation/return-paths.ts';
import { STORAGE_KEYS, StorageService } from '../storage.ts';
import { NO_PERMISSIONS, permissionsForRole } from '../studio-permissions.ts';
import { googleSignInUrl, type GoogleIntent } from './google-sign-in.ts';
import { forgetOwnedProjects } from './project-keys.ts';
import { forgetWritten } from './written.ts';

/** `unknown`: not resolved yet, or being resolved again. */
export type SessionState = 'unknown' | 'authenticated' | 'anonymous';
export type SessionEvent = 'signed-in' | 'signed-out';
export type SessionRole = 'artist' | 'studio' | 'client';

export interface LandingOptions {
  /** A proposed return path, not yet checked. */
  ritorno?: unknown;
  /** The user has just signed up as an artist. */
  newArtist?: boolean;
}

/** A membership as it may arrive: without its own permissions those of the role count. */
type RawMembership = Omit<StudioMembership, 'permissions'> & Partial<Pick<StudioMembership, 'permissions'>>;

interface StudioLoad {
  userId: string;
  result: Promise<StudioMembership[]>;
}

/** Everything else waits for these answers, and a connection may be dead without a word. */
const ANSWER_MS = 10_000;
/** Milliseconds between the tries of the session probe, and between those of a renewal. */
const PROBE_PAUSES = [400, 1000, 2500];
/**
 * The same when too many calls came from the visitor's network, which lasts until the minute is over: for pages that can't
 * do without an answer.
 */
const CROWDED_PAUSES = [1000, 4000, 10_000, 20_000, 30_000];

/**
 * Stands in a browser from signing out until the server has heard of it: only the server can clear the cookies,
 * and without network the next visit would find the user signed in again.
 */
const SIGNING_OUT = STORAGE_KEYS.signingOut;

/** Another value after each sign-out in this browser. */
const SIGNED_OUT = STORAGE_KEYS.signedOut;

/** Tells the other tabs who has signed in: they share the cookies, and would go on as somebody else. */
const SIGNED_IN = STORAGE_KEYS.signedIn;

/** Lies beside the cookies of a session, where the app can read it. */
const SESSION_MARK = 'vellora_session=';

/** The answers to a renewal that mean that the session is over. */
const SESSION_OVER = [400, 401, 403];

/** What becomes of a request whose sender has left the device to somebody else. */
export const SENDER_LEFT = new HttpErrorResponse({ status: 401 });

/**
 * Who is signed in. In a browser the session lives in cookies that the app never sees; in the native shell it
 * is a pair of tokens in the phone's keystore.
 */
@Injectable({ providedIn: 'root' })
export class AuthService {
  private readonly http = inject(HttpClient);
  private readonly apiBase = inject(API_BASE);
  private readonly platform = inject(PlatformService);
  private readonly storage = inject(StorageService);
  private readonly injector = inject(Injector);
  private readonly document = inject(DOCUMENT);

  private readonly userRecord = signal<User | null>(null);
  private readonly sessionState = signal<SessionState>('unknown');
  private readonly studioList = signal<StudioMembership[] | null>(null);
  private readonly greetedMark = signal(false);
  private readonly endedMark = signal(false);
  private readonly eventStream = new Subject<SessionEvent>();
  private readonly endings = new Subject<boolean>();

  /** Nothing on the device spoke of a sign-in, so the server wasn't asked. */
  private isGuess = false;
  private restoring?: Promise<User | null>;
  private renewing?: Promise<boolean>;
  private studioLoad?: StudioLoad;

  /**
   * Counts sign-ins and sign-outs. A lookup or renewal that began before the latest one speaks of a session
   * that is no longer the current one, and its answer is dropped.
   */
  private turn = 0;

  private readonly passedOn = signal(Number(this.storage.get(SIGNED_OUT)));
  /** Whoever was signed in last, until they sign out. */
  private lastUser: string | null = null;
  /** Whoever has signed in last on another tab: an answer that names somebody else may be older. */
  private newcomer: string | null = null;

  readonly user = this.userRecord.asReadonly();
  readonly state = this.sessionState.asReadonly();
  /**
   * Whose page this is: a higher number for another person, also once the page is loaded anew. A visitor who signs in is
   * still the same, and so is somebody who has to sign in again.
   */
  readonly person = this.passedOn.asReadonly();
  /** Null until loaded. */
  readonly studios = this.studioList.asReadonly();
  /** A sign-in has succeeded on this device before. */
  readonly greeted = this.greetedMark.asReadonly();
  readonly events: Observable<SessionEvent> = this.eventStream.asObservable();
  /** The session has ended elsewhere, while this page was using it. True: its user has left, false: it has only run out. */
  readonly ended: Observable<boolean> = this.endings.asObservable();
  /** The last session wasn't ended on this page: whoever has to sign in again wonders why. */
  readonly wasEnded = this.endedMark.asReadonly();
  readonly isAuthenticated = computed(() => this.state() === 'authenticated');
  readonly isArtist = computed(() => Boolean(this.user()?.artistSlug));
  readonly role = computed<SessionRole | null>(() => {
    const user = this.user();
    if (!user) return null;
    if (this.isArtist()) return 'artist';
    return (this.studios() ?? user.studios ?? []).length > 0 ? 'studio' : 'client';
  });

  constructor() {
    const window = this.document.defaultView;
    if (!window || this.platform.isServer || this.platform.isNative()) return;
    window.addEventListener('storage', ({ key, newValue }) => {
      if (newValue === null) return;
      if (key === SIGNED_IN) this.newcomer = newValue;
      // Also somebody whose session has run out has left their page here.
      const left = this.lastUser;
      const isReplaced = key === SIGNED_IN && left !== null && left !== newValue;
      if (key !== SIGNING_OUT && !isReplaced) return;
      this.passOn();
      if (left !== null) this.endHere(true);
    });
    this.coverKeptPages(window);
  }

  /** Resolves the session when something first needs it; everybody who asks meanwhile waits for the same. */
  restore(): Promise<User | null> {
    if (this.platform.isServer) return Promise.resolve(null);
    if (this.state() !== 'unknown') return Promise.resolve(this.user());
    return (this.restoring ??= this.lookUp());
  }

  /** Like `restore`, for pages that need an account: a session without its mark is found too. */
  async findAccount(): Promise<User | null> {
    return (await this.restore()) ?? (this.isGuess ? this.refreshSession() : null);
  }

  /** Asks again who is signed in: after a sign-in elsewhere, or when the user's record has changed. */
  refreshSession(): Promise<User | null> {
    if (this.platform.isServer) return Promise.resolve(null);
    this.sessionState.set('unknown');
    return (this.restoring = this.lookUp(true));
  }

  /** Renews the expired session. True: the request that was refused may be sent again. */
  refresh(): Promise<boolean> {
    if (this.platform.isServer) return Promise.resolve(false);
    return (this.renewing ??= this.renew().finally(() => (this.renewing = undefined)));
  }

  /** For what somebody begins now: once the device is another person's, it is neither sent nor answered any more. */
  whileSamePerson(): <T>(request: Observable<T>) => Observable<T> {
    const sender = untracked(this.person);
    const check = () => {
      if (sender !== untracked(this.person)) throw SENDER_LEFT;
    };
    return (request) => request.pipe(tap({ subscribe: check, next: check, error: check }));
  }

  async login(email: string, password: string): Promise<User> {
    const native = this.platform.isNative();
    return this.adoptSession(await this.post<AuthResponse>('/auth/login', { email, password, native }));
  }

  async register(registration: Omit<RegisterRequest, 'native'>): Promise<User> {
    const native = this.platform.isNative();
    // Sent again for want of an answer, it signs in.
    const made = this.http.post<AuthResponse>(`${this.apiBase}/auth/register`, { ...registration, native });
    return this.adoptSession(await firstValueFrom(made));
  }

  /** Takes over a session that another request has opened, such as the answer of a password reset. */
  adoptSession(answer: AuthResponse): Promise<User> {
    this.turn++;
    this.persistTokens(answer.accessToken, answer.refreshToken);
    this.storage.remove(SIGNING_OUT);
    this.markGreeted();
    this.setUser(answer.user, true);
    return Promise.resolve(answer.user);
  }

  /** Whether the session that has just begun will last: a browser that blocks cookies has lost it already. */
  async isKept(): Promise<boolean> {
    if (this.platform.isNative() || this.hasSessionMark()) return true;
    return (await this.refreshSession()) !== null;
  }

  /** Takes the session that has begun at Google, in the phone's browser. */
  async takeSession(grant: GoogleSessionBody): Promise<User> {
    // Sent again for want of an answer, it is given the same session.
    const taken = this.http.post<AuthResponse>(`${this.apiBase}/auth/google/session`, grant);
    return this.adoptSession(await firstValueFrom(taken));
  }

  /** Leaves the page for Google; the way back ends at the sign-in dispatch. */
  async loginWithGoogle(options: { ritorno?: unknown; intent?: GoogleIntent } = {}): Promise<void> {
    const ritorno = safeReturnPath(options.ritorno) ?? undefined;
    if (this.platform.isNative()) {
      this.markGreeted();
      const { NativeAuth } = await import('../native/native-auth.ts');
      await this.injector.get(NativeAuth).openGoogle({ ritorno, intent: options.intent });
      return;
    }
    // What comes back is a new session, which the end of the former one must not take along.
    if (this.storage.get(SIGNING_OUT)) await this.endSession({});
    const query = ritorno ? `?${RETURN_PARAM}=${encodeURIComponent(ritorno)}` : '';
    this.document.location.assign(googleSignInUrl(this.apiBase, `/accedi/smista${query}`, options.intent));
  }

  /** The device is signed out at once, whether or not the server can be reached. */
  async logout(): Promise<void> {
    const refreshToken = this.storedRefreshToken();
    this.turn++;
    this.passOn();
    this.forgetTokens();
    forgetOwnedProjects(this.storage);
    forgetWritten(this.storage);
    const registered = this.storage.getJson<{ email?: string }>(STORAGE_KEYS.preregistration);
    if (registered?.email?.toLowerCase() === this.user()?.email) {
      this.storage.remove(STORAGE_KEYS.preregistration);
    }
    this.endedMark.set(false);
    if (!this.platform.isNative()) {
      this.storage.set(SIGNING_OUT, '1');
      this.storage.set(SIGNED_OUT, String(this.person()));
    }
    this.becomeAnonymous(true);
    await this.endSession(refreshToken ? { refreshToken } : {});
  }

  loadStudios(force = false): Promise<StudioMembership[]> {
    const user = this.user();
    if (!user) return Promise.resolve([]);
    const loaded = this.studios();
    if (loaded && !force) return Promise.resolve(loaded);
    if (this.studioLoad?.userId === user.id && !force) return this.studioLoad.result;

    const load: StudioLoad = {
      userId: user.id,
      result: this.fetchStudios(user).then((list) => this.keepStudios(load, list)),
    };
    this.studioLoad = load;
    return load.result;
  }

  membership(studioId: string): StudioMembership | undefined {
    return this.studios()?.find((studio) => studio.id === studioId);
  }

  /** Where somebody goes after signing in. */
  async landingUrl({ ritorno, newArtist = false }: LandingOptions = {}): Promise<string> {
    const returnPath = safeReturnPath(ritorno);
    const user = this.user();
    if (returnPath) return returnPath;
    if (!user) return '/app/cerca';
    if (newArtist) return '/artista/benvenuto';
    if (user.artistSlug) return user.artistOnboarded === false ? '/artista/benvenuto' : '/artista';
    return (await this.loadStudios()).length > 0 ? '/studio' : '/app/cerca';
  }

  /** What a request must carry in the native shell; in a browser the cookies speak. */
  authHeaders(): Record<string, string> {
    const token = this.platform.isNative() ? this.storage.get(STORAGE_KEYS.access) : null;
    return token ? { Authorization: `Bearer ${token}` } : {};
  }

  /** Whether a renewal could help a request that was refused. */
  mayRefresh(): boolean {
    if (this.platform.isServer) return false;
    if (this.platform.isNative()) return this.storedRefreshToken() !== null;
    return this.state() !== 'anonymous' || this.isGuess;
  }

  /**
   * Browsers keep a page as it was left and show it again on the way back, without asking the server. By then its user
   * may have signed out, also one who had signed in only after it, and somebody else may hold the phone.
   */
  private coverKeptPages(window: Window): void {
    let signedOut: string | null = null;
    window.addEventListener('pagehide', () => (signedOut = this.storage.get(SIGNED_OUT)));
    window.addEventListener('pageshow', ({ persisted }) => {
      if (!persisted || this.storage.get(SIGNED_OUT) === signedOut) return;
      this.document.documentElement.style.display = 'none';
      this.document.location.reload();
    });
  }

  private async lookUp(certain = false): Promise<User | null> {
    const turn = this.turn;
    await this.storage.init();
    if (this.storage.get(STORAGE_KEYS.greeted) === '1') this.greetedMark.set(true);
    this.isGuess = !certain && !this.platform.isNative() && !this.mayBeSignedIn();
    const found = await (this.platform.isNative() ? this.findNativeUser() : this.findBrowserUser(certain));
    if (turn !== this.turn) return this.user();
    if (found && this.newcomer !== null && this.newcomer !== found.id) {
      this.newcomer = null;
      return this.lookUp(certain);
    }
    if (found) this.setUser(found);
    else this.becomeAnonymous();
    return found;
  }

  private async findNativeUser(): Promise<User | null> {
    if (this.storage.get(STORAGE_KEYS.access)) {
      try {
        return await this.fetchUser();
      } catch (error) {
        // Expired or out of reach: the renewal tells which. Where nobody answers, the app opens without waiting for it.
        void this.refresh();
        const known = this.user() ? null : this.offlineUser();
        if (known && isUnansweredError(error)) return known;
      }
    }
    return (await this.refresh()) ? this.user() : this.offlineUser();
  }

  private async endSession(body: RefreshBody): Promise<void> {
    try {
      await this.post('/auth/logout', body);
      this.storage.remove(SIGNING_OUT);
    } catch {
      // Until then the server goes on sending messages to the phone. A browser also tries again on the next visit.
      const isMeant = () => body.refreshToken !== undefined || this.storage.get(SIGNING_OUT) !== null;
      const tryAgain = () => isMeant() && void this.endSession(body);
      this.document.defaultView?.addEventListener('online', tryAgain, { once: true });
    }
  }

  private async findBrowserUser(certain: boolean): Promise<User | null> {
    if (this.storage.get(SIGNING_OUT)) {
      await this.endSession({});
      return null;
    }
    if (this.isGuess) return null;
    const hadSession = this.hasSessionMark();
    const ask = this.http.get<SessionProbe>(`${this.apiBase}/auth/session`);
    const crowdedPauses = certain && !this.user() ? CROWDED_PAUSES : [];
    const probe = await this.untilAnswered(ask, PROBE_PAUSES, crowdedPauses).catch(() => null);
    if (probe?.user) return probe.user;
    if (probe && !probe.refreshable) {
      if (hadSession) this.endedMark.set(true);
      forgetOwnedProjects(this.storage, { keepsDraft: true });
      return null;
    }
    // Only a refusal ends a session. Without an answer whoever is known stays, and a page that needs an account asks again.
    if (!probe || !(await this.refresh())) this.isGuess = this.state() === 'unknown';
    return this.user();
  }

  /** Sessions that are older than the mark are known by the greeting. */
  private mayBeSignedIn(): boolean {
    return this.greeted() || this.hasSessionMark();
  }

  private hasSessionMark(): boolean {
    return this.document.cookie.includes(SESSION_MARK);
  }

  /** Without network the app opens for the last known user; a renewal that was refused has removed them. */
  private offlineUser(): User | null {
    return this.storedRefreshToken() ? this.storage.getJson<User>(STORAGE_KEYS.me) : null;
  }

  /** Asks again while nobody answers, unless somebody signs in or out meanwhile. */
  private async untilAnswered<T>(
    ask: Observable<T>,
    pauses: readonly number[],
    crowdedPauses: readonly number[] = [],
  ): Promise<T> {
    const turn = this.turn;
    try {
      return await firstValueFrom(ask.pipe(givenUpAfter(ANSWER_MS)));
    } catch (error) {
      const status = httpStatus(error);
      const mayPass = status === 0 || (status !== null && status >= 500);
      const pause = status === 429 ? crowdedPauses[0] : mayPass && pauses[0];
      if (pause) await new Promise((resolve) => setTimeout(resolve, pause));
      if (!pause || turn !== this.turn) throw error;
      return this.untilAnswered(ask, pauses.slice(1), crowdedPauses.slice(1));
    }
  }

  private async renew(): Promise<boolean> {
    const turn = this.turn;
    await this.storage.init();
    const native = this.platform.isNative();
    const refreshToken = this.storedRefreshToken();
    if (native && !refreshToken) return false;
    const hadSession = native || this.hasSessionMark();
    const body = native ? { refreshToken } : {};
    const ask = this.http.post<AuthResponse>(`${this.apiBase}/auth/refresh`, body, WITHOUT_KEY);
    // Without network a phone's app opens at once, for the last known user.
    const pauses = native && !this.user() ? [] : PROBE_PAUSES;
    try {
      const answer = await this.untilAnswered(ask, pauses);
      if (turn !== this.turn) return false;
      this.persistTokens(answer.accessToken, answer.refreshToken);
      this.setUser(answer.user);
      return true;
    } catch (error) {
      if (turn !== this.turn) return false;
      if (SESSION_OVER.includes(httpStatus(error) ?? 0)) {
        if (hadSession) this.endedMark.set(true);
        this.isGuess = false;
        this.forgetTokens();
        forgetOwnedProjects(this.storage, { keepsDraft: true });
        if (this.isAuthenticated()) this.endHere(false);
        else this.becomeAnonymous();
      }
      return false;
    }
  }

  private setUser(user: User, announce = false): void {
    const isOther = user.id !== this.user()?.id;
    if (this.lastUser !== null && this.lastUser !== user.id) this.passOn();
    this.lastUser = user.id;
    this.userRecord.set(user);
    this.endedMark.set(false);
    this.isGuess = false;
    if (this.platform.isNative()) this.storage.setJson(STORAGE_KEYS.me, user);
    else if (isOther) {
      this.storage.set(SIGNED_IN, user.id);
      this.storage.remove(SIGNED_IN);
    }
    if (isOther) {
      this.studioList.set(null);
      forgetWritten(this.storage, user.id);
    }
    this.sessionState.set('authenticated');
    if (announce || isOther) this.eventStream.next('signed-in');
  }

  private passOn(): void {
    this.lastUser = null;
    this.passedOn.update((last) => Math.max(last + 1, Date.now()));
  }

  private endHere(hasLeft: boolean): void {
    this.turn++;
    this.endedMark.set(true);
    this.becomeAnonymous(true);
    this.endings.next(hasLeft);
  }

  private becomeAnonymous(announce = false): void {
    const hadUser = this.user() !== null;
    this.userRecord.set(null);
    this.studioList.set(null);
    this.sessionState.set('anonymous');
    if (announce || hadUser) this.eventStream.next('signed-out');
  }

  private storedRefreshToken(): string | null {
    return this.platform.isNative() ? this.storage.get(STORAGE_KEYS.refresh) : null;
  }

  private persistTokens(access?: string, refresh?: string): void {
    if (!this.platform.isNative() || !access || !refresh) return;
    this.storage.set(STORAGE_KEYS.access, access);
    this.storage.set(STORAGE_KEYS.refresh, refresh);
  }

  private forgetTokens(): void {
    if (!this.platform.isNative()) return;
    this.storage.remove(STORAGE_KEYS.access);
    this.storage.remove(STORAGE_KEYS.refresh);
    this.storage.remove(STORAGE_KEYS.me);
  }

  private markGreeted(): void {
    if (this.greeted()) return;
    this.greetedMark.set(true);
    this.storage.set(STORAGE_KEYS.greeted, '1');
  }

  private async fetchStudios(user: User): Promise<StudioMembership[]> {
    try {
      const ask = this.http.get<{ studios: RawMembership[] }>(`${this.apiBase}/studios/mine`);
      const answer = await firstValueFrom(ask.pipe(givenUpAfter(ANSWER_MS)));
      return answer.studios.map(withPermissions);
    } catch {
      return (user.studios ?? []).map(withPermissions);
    }
  }

  /** Only the newest load of the current user writes the list. */
  private async keepStudios(load: StudioLoad, list: StudioMembership[]): Promise<StudioMembership[]> {
    const isNewest = this.studioLoad === load;
    if (isNewest) this.studioLoad = undefined;
    if (this.user()?.id !== load.userId) return [];
    if (!isNewest) return this.studioLoad?.result ?? this.studios() ?? list;
    this.studioList.set(list);
    return list;
  }

  private fetchUser(): Promise<User> {
    return firstValueFrom(this.http.get<User>(`${this.apiBase}/auth/me`).pipe(givenUpAfter(ANSWER_MS)));
  }

  private post<T>(path: string, body: object): Promise<T> {
    return firstValueFrom(this.http.post<T>(this.apiBase + path, body, WITHOUT_KEY));
  }
}

function withPermissions(studio: RawMembership): StudioMembership {
  const permissions = studio.permissions ?? permissionsForRole(studio.role) ?? NO_PERMISSIONS;
  return { ...studio, permissions };
}
