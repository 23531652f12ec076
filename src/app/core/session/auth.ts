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
import { httpStatus, isNoResponseError, NO_IDEMPOTENCY_KEY, responseTimeout } from '../http/http.ts';
import { API_BASE, PlatformService } from '../device/platform.ts';
import { RETURN_PARAM, safeReturnPath } from './return-paths.ts';
import { STORAGE_KEYS, StorageService } from '../device/storage.ts';
import { NO_PERMISSIONS, permissionsForRole } from './studio-permissions.ts';
import { googleSignInUrl, type GoogleIntent } from './google-sign-in.ts';
import { forgetOwnedProjects } from './project-tokens.ts';
import { clearUnsent } from './unsent-storage.ts';

/** `unknown` while the session is being looked up, for the first time or again. */
export type SessionState = 'unknown' | 'authenticated' | 'anonymous';
export type SessionEvent = 'signed-in' | 'signed-out';
export type SessionRole = 'artist' | 'studio' | 'client';

export interface LandingOptions {
  /** Return path from the URL, not validated yet. */
  ritorno?: unknown;
  /** The user has just signed up as an artist. */
  newArtist?: boolean;
}

/** A membership as the server sends it. Without `permissions`, those of the role apply. */
type RawMembership = Omit<StudioMembership, 'permissions'> & Partial<Pick<StudioMembership, 'permissions'>>;

interface StudioLoad {
  userId: string;
  result: Promise<StudioMembership[]>;
}

/** Timeout of session requests. The whole app waits for them, and a dead connection may never report an error. */
const RESPONSE_TIMEOUT_MS = 10_000;
/** Delays in milliseconds between retries, when looking up or refreshing the session. */
const PROBE_PAUSES = [400, 1000, 2500];
/**
 * Delays after a 429, for pages that need an account. The rate limit of the visitor's network lasts up to a
 * minute.
 */
const CROWDED_PAUSES = [1000, 4000, 10_000, 20_000, 30_000];

/**
 * Storage key that is set on sign-out, and removed once the server has confirmed it. Only the server can clear
 * the session cookies. Without this key, a user who signed out offline would be signed in again on the next
 * visit.
 */
const SIGNING_OUT = STORAGE_KEYS.signingOut;

/** Storage key of the last stored `AuthService.person` in this browser. */
const PERSON = STORAGE_KEYS.person;

/**
 * Storage key of the last signed-in user's id. Stays when the session expires, until the user signs out. Other
 * tabs listen to its changes: they share the session cookies, so their requests would run as the new user.
 */
const SIGNED_IN = STORAGE_KEYS.signedIn;

/** Cookie that scripts can read, set together with the session cookies, which they can't. */
const SESSION_MARK = 'vellora_session=';

/** Statuses of a failed refresh that mean that the session has ended. */
const SESSION_OVER = [400, 401, 403];

/** Error of requests whose sender has signed out or been replaced by another user. See `whileSameUser`. */
export const USER_CHANGED = new HttpErrorResponse({ status: 401 });

/**
 * The session: who is signed in, signing in and out, and refreshing an expired session. In a browser it is
 * stored in cookies that scripts can't read, in the native app as a pair of tokens in the phone's keystore.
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

  /**
   * Whether the user only seems to be signed out, because the server hasn't been asked or hasn't responded.
   */
  private isGuess = false;
  private restoring?: Promise<User | null>;
  private renewing?: Promise<boolean>;
  private studioLoad?: StudioLoad;

  /**
   * Incremented on every sign-in and sign-out. The response to a request from before that is about an older
   * session, and is ignored.
   */
  private turn = 0;

  private readonly passedOn = signal(Number(this.storage.get(PERSON)));
  /** Id of the last user signed in on this page. Stays when the session expires, until the user signs out. */
  private lastUser: string | null = null;
  /** Id of the user who last signed in on another tab. A response that names anyone else may be outdated. */
  private newcomer: string | null = null;

  readonly user = this.userRecord.asReadonly();
  readonly state = this.sessionState.asReadonly();
  /**
   * A number that identifies the person using this page. It increases after a sign-out, or when a different
   * user signs in. It stays the same when a visitor signs in, or a user signs in again after the session has
   * expired. It is stored, because the browser's history survives a reload.
   */
  readonly person = this.passedOn.asReadonly();
  /** Null until loaded. */
  readonly studios = this.studioList.asReadonly();
  /** Whether anyone has signed in on this device before. */
  readonly greeted = this.greetedMark.asReadonly();
  readonly events: Observable<SessionEvent> = this.eventStream.asObservable();
  /**
   * Emits when the session ends without a sign-out on this page: true if the user has signed out elsewhere or
   * been replaced by another, false if the session has only expired.
   */
  readonly ended: Observable<boolean> = this.endings.asObservable();
  /**
   * Whether the last session ended without a sign-out on this page. The sign-in page then explains why the
   * user has to sign in again.
   */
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
    window.addEventListener('storage', ({ key, oldValue, newValue }) => {
      if (newValue === null) return;
      if (key === SIGNED_IN) this.newcomer = newValue;
      // The last user's session may have expired, on this page or before it was loaded.
      const left = this.lastUser;
      const last = left ?? oldValue;
      const isReplaced = key === SIGNED_IN && last !== null && last !== newValue;
      if (key !== SIGNING_OUT && !isReplaced) return;
      this.passOn();
      if (left !== null) this.endHere(true);
    });
    this.coverKeptPages(window);
  }

  /**
   * Resolves to the signed-in user, or to null. Looks the session up only once, however many callers there
   * are.
   */
  restore(): Promise<User | null> {
    if (this.platform.isServer) return Promise.resolve(null);
    if (this.state() !== 'unknown') return Promise.resolve(this.user());
    return (this.restoring ??= this.lookUp());
  }

  /** Like `restore`, but asks the server if null would only be a guess. For pages that need an account. */
  async findAccount(): Promise<User | null> {
    return (await this.restore()) ?? (this.isGuess ? this.refreshSession() : null);
  }

  /** Looks up the user again, after a sign-in elsewhere or a change of the account. */
  refreshSession(): Promise<User | null> {
    if (this.platform.isServer) return Promise.resolve(null);
    this.sessionState.set('unknown');
    return (this.restoring = this.lookUp(true));
  }

  /**
   * Refreshes an expired session. Resolves to true if the rejected request can be retried. Concurrent calls
   * share one request.
   */
  refresh(): Promise<boolean> {
    if (this.platform.isServer) return Promise.resolve(false);
    return (this.renewing ??= this.renew().finally(() => (this.renewing = undefined)));
  }

  /**
   * Returns an operator that ties a request to the current user. After a sign-out, or once a different user
   * has signed in, the request isn't sent any more and fails with `USER_CHANGED`. Use it for requests that are
   * sent later than the user's action.
   */
  whileSameUser(): <T>(request: Observable<T>) => Observable<T> {
    const sender = untracked(this.person);
    const check = () => {
      if (sender !== untracked(this.person)) throw USER_CHANGED;
    };
    return (request) => request.pipe(tap({ subscribe: check, next: check, error: check }));
  }

  async login(email: string, password: string): Promise<User> {
    const native = this.platform.isNative();
    return this.adoptSession(await this.post<AuthResponse>('/auth/login', { email, password, native }));
  }

  async register(registration: Omit<RegisterRequest, 'native'>): Promise<User> {
    const native = this.platform.isNative();
    // If the response is lost, the retry signs in to the new account.
    const made = this.http.post<AuthResponse>(`${this.apiBase}/auth/register`, { ...registration, native });
    return this.adoptSession(await firstValueFrom(made));
  }

  /** Uses a session that another request has opened, such as a password reset. */
  adoptSession(answer: AuthResponse): Promise<User> {
    this.turn++;
    this.persistTokens(answer.accessToken, answer.refreshToken);
    this.storage.remove(SIGNING_OUT);
    this.markGreeted();
    this.setUser(answer.user, true);
    return Promise.resolve(answer.user);
  }

  /** Whether the new session has been stored. Browsers that block cookies lose it at once. */
  async isKept(): Promise<boolean> {
    if (this.platform.isNative() || this.hasSessionMark()) return true;
    return (await this.refreshSession()) !== null;
  }

  /** Completes a Google sign-in that took place in the phone's browser. */
  async takeSession(grant: GoogleSessionBody): Promise<User> {
    // If the response is lost, the retry returns the same session.
    const taken = this.http.post<AuthResponse>(`${this.apiBase}/auth/google/session`, grant);
    return this.adoptSession(await firstValueFrom(taken));
  }

  /** Redirects to Google. From there the user returns to `signInDispatchGuard`. */
  async loginWithGoogle(options: { ritorno?: unknown; intent?: GoogleIntent } = {}): Promise<void> {
    const ritorno = safeReturnPath(options.ritorno) ?? undefined;
    if (this.platform.isNative()) {
      this.markGreeted();
      const { NativeAuth } = await import('../native/native-auth.ts');
      await this.injector.get(NativeAuth).openGoogle({ ritorno, intent: options.intent });
      return;
    }
    // Complete an earlier sign-out first, because it would end the new session too.
    if (this.storage.get(SIGNING_OUT)) await this.endSession({});
    const query = ritorno ? `?${RETURN_PARAM}=${encodeURIComponent(ritorno)}` : '';
    this.document.location.assign(googleSignInUrl(this.apiBase, `/accedi/smista${query}`, options.intent));
  }

  /** Signs out on this device at once, even if the server can't be reached. */
  async logout(): Promise<void> {
    const refreshToken = this.storedRefreshToken();
    this.turn++;
    this.passOn();
    this.storePerson();
    this.storage.remove(SIGNED_IN);
    this.forgetTokens();
    forgetOwnedProjects(this.storage);
    clearUnsent(this.storage);
    const registered = this.storage.getJson<{ email?: string }>(STORAGE_KEYS.preregistration);
    if (registered?.email?.toLowerCase() === this.user()?.email) {
      this.storage.remove(STORAGE_KEYS.preregistration);
    }
    this.endedMark.set(false);
    if (!this.platform.isNative()) this.storage.set(SIGNING_OUT, '1');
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

  /** Returns the page to open after signing in. */
  async landingUrl({ ritorno, newArtist = false }: LandingOptions = {}): Promise<string> {
    const returnPath = safeReturnPath(ritorno);
    const user = this.user();
    if (returnPath) return returnPath;
    if (!user) return '/app/cerca';
    if (newArtist) return '/artista/benvenuto';
    if (user.artistSlug) return user.artistOnboarded === false ? '/artista/benvenuto' : '/artista';
    return (await this.loadStudios()).length > 0 ? '/studio' : '/app/cerca';
  }

  /**
   * Returns the headers that authenticate a request in the native app. Empty in a browser, which sends
   * cookies.
   */
  authHeaders(): Record<string, string> {
    const token = this.platform.isNative() ? this.storage.get(STORAGE_KEYS.access) : null;
    return token ? { Authorization: `Bearer ${token}` } : {};
  }

  /** Whether refreshing the session could help after a 401. */
  mayRefresh(): boolean {
    if (this.platform.isServer) return false;
    if (this.platform.isNative()) return this.storedRefreshToken() !== null;
    return this.state() !== 'anonymous' || this.isGuess;
  }

  /**
   * Hides and reloads a page that the browser restores from its back/forward cache, if `person` has changed
   * since. Otherwise the next person on the device could see it.
   */
  private coverKeptPages(window: Window): void {
    let before: string | null = null;
    window.addEventListener('pagehide', () => (before = this.storage.get(PERSON)));
    window.addEventListener('pageshow', ({ persisted }) => {
      if (!persisted || this.storage.get(PERSON) === before) return;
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
        // The token has expired, or the server can't be reached: the refresh will tell. If there was no
        // response, open the app for the last known user without waiting for it.
        void this.refresh();
        const known = this.user() ? null : this.offlineUser();
        if (known && isNoResponseError(error)) return known;
      }
    }
    return (await this.refresh()) ? this.user() : this.offlineUser();
  }

  private async endSession(body: RefreshBody): Promise<void> {
    try {
      await this.post('/auth/logout', body);
      this.storage.remove(SIGNING_OUT);
    } catch {
      // Retry once online, because until then the phone gets push notifications for this user. A browser also
      // retries on its next visit.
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
    // Only an explicit rejection ends the session. Without a response, a known user stays signed in, and a
    // page that needs an account asks again.
    if (!probe || !(await this.refresh())) this.isGuess = this.state() === 'unknown';
    return this.user();
  }

  /** Older sessions have no `SESSION_MARK` cookie. `greeted` covers them. */
  private mayBeSignedIn(): boolean {
    return this.greeted() || this.hasSessionMark();
  }

  private hasSessionMark(): boolean {
    return this.document.cookie.includes(SESSION_MARK);
  }

  /**
   * Returns the last known user, so that the native app opens offline. Null once the server has rejected a
   * refresh, which deletes the tokens.
   */
  private offlineUser(): User | null {
    return this.storedRefreshToken() ? this.storage.getJson<User>(STORAGE_KEYS.me) : null;
  }

  /**
   * Retries while the server is unavailable, unless a user signs in or out in the meantime. After a 429, it
   * only retries if there are `crowdedPauses`.
   */
  private async untilAnswered<T>(
    ask: Observable<T>,
    pauses: readonly number[],
    crowdedPauses: readonly number[] = [],
  ): Promise<T> {
    const turn = this.turn;
    try {
      return await firstValueFrom(ask.pipe(responseTimeout(RESPONSE_TIMEOUT_MS)));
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
    const ask = this.http.post<AuthResponse>(`${this.apiBase}/auth/refresh`, body, NO_IDEMPOTENCY_KEY);
    // Don't retry when the native app starts: offline it should open at once, for the last known user.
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
    // The previous user may have signed in on another tab, or before the page was reloaded.
    const last = this.lastUser ?? this.storage.get(SIGNED_IN);
    if (last !== null && last !== user.id) {
      this.passOn();
      this.storePerson();
    }
    this.lastUser = user.id;
    this.userRecord.set(user);
    this.endedMark.set(false);
    this.isGuess = false;
    if (this.platform.isNative()) this.storage.setJson(STORAGE_KEYS.me, user);
    else if (isOther) this.storage.set(SIGNED_IN, user.id);
    if (isOther) {
      this.studioList.set(null);
      clearUnsent(this.storage, user.id);
    }
    this.sessionState.set('authenticated');
    if (announce || isOther) this.eventStream.next('signed-in');
  }

  private passOn(): void {
    this.lastUser = null;
    this.passedOn.update((last) => Math.max(last + 1, Date.now()));
  }

  /**
   * Stores `person` for the next load of the page. Only called on the tab where the user signs in or out. Other
   * tabs may have larger numbers. If they stored them too, `person` would change when this tab is reloaded, and
   * a visitor couldn't go back to the pages opened here since.
   */
  private storePerson(): void {
    if (!this.platform.isNative()) this.storage.set(PERSON, String(this.person()));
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
      const answer = await firstValueFrom(ask.pipe(responseTimeout(RESPONSE_TIMEOUT_MS)));
      return answer.studios.map(withPermissions);
    } catch {
      return (user.studios ?? []).map(withPermissions);
    }
  }

  /** Stores the studios, unless a newer request has been sent or the user has changed. */
  private async keepStudios(load: StudioLoad, list: StudioMembership[]): Promise<StudioMembership[]> {
    const isNewest = this.studioLoad === load;
    if (isNewest) this.studioLoad = undefined;
    if (this.user()?.id !== load.userId) return [];
    if (!isNewest) return this.studioLoad?.result ?? this.studios() ?? list;
    this.studioList.set(list);
    return list;
  }

  private fetchUser(): Promise<User> {
    return firstValueFrom(
      this.http.get<User>(`${this.apiBase}/auth/me`).pipe(responseTimeout(RESPONSE_TIMEOUT_MS)),
    );
  }

  private post<T>(path: string, body: object): Promise<T> {
    return firstValueFrom(this.http.post<T>(this.apiBase + path, body, NO_IDEMPOTENCY_KEY));
  }
}

function withPermissions(studio: RawMembership): StudioMembership {
  const permissions = studio.permissions ?? permissionsForRole(studio.role) ?? NO_PERMISSIONS;
  return { ...studio, permissions };
}
