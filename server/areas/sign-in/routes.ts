import { setTimeout as pause } from 'node:timers/promises';
import { and, eq, ne } from 'drizzle-orm';
import type { FastifyReply, FastifyRequest } from 'fastify';
import {
  AuthResponse,
  ConfirmEmailBody,
  DeviceRegistration,
  ForgotPasswordBody,
  GoogleSessionBody,
  LocaleBody,
  LoginBody,
  RefreshBody,
  RegisterRequest,
  ResetLinkStatus,
  ResetPasswordBody,
  SessionProbe,
  User,
} from '../../../contract/auth.ts';
import { MAX_EMAIL_LENGTH } from '../../../contract/limits.ts';
import { TokenParams } from '../../../contract/shared.ts';
import { allow } from '../../auth/access.ts';
import { ACCESS_COOKIE, clearSessionCookies, REFRESH_COOKIE, setSessionCookies } from '../../auth/cookies.ts';
import { findPerson, userRecord } from '../../auth/person.ts';
import type { Tokens } from '../../auth/sessions.ts';
import { emailAddress } from '../../base/email-address.ts';
import { Refusal } from '../../base/errors.ts';
import { localeOf } from '../../base/languages.ts';
import { EACH_TIME, NOTHING, ONCE, type Family } from '../../base/services.ts';
import { pushDevices, users } from '../../database/schema/accounts.ts';
import { confirmEmail, isJustMade, resetPassword, sendPasswordLink, signIn, signUp } from './accounts.ts';
import { deviceOf } from './device.ts';
import { googleRoutes } from './google-routes.ts';
import { linkStatus, PASSWORD_LINKS } from './links.ts';

/** Minimum response time. A known email address takes longer to process, which would reveal that it has an account. */
const PASSWORD_LINK_MS = 250;

export const authRoutes: Family = async (app, services) => {
  const { db, countCall } = services;
  const { sessions } = app;

  await app.register(googleRoutes, services);

  async function recordOf(userId: string): Promise<User> {
    const person = await findPerson(db, userId);
    if (!person) throw new Refusal('SIGN_IN_REQUIRED');
    return userRecord(person);
  }

  /** Browsers get their tokens as cookies that scripts can't read. The phone app gets them in the response. */
  async function answer(reply: FastifyReply, tokens: Tokens, native: boolean): Promise<AuthResponse> {
    const user = await recordOf(tokens.userId);
    if (native) return { accessToken: tokens.access, refreshToken: tokens.refresh, user };
    setSessionCookies(reply, tokens);
    return { user };
  }

  /**
   * Signs in if a sign-up is repeated because its response was lost: the account was created a moment ago with the same
   * password.
   */
  async function signInOnceMore(request: FastifyRequest<{ Body: RegisterRequest }>): Promise<Tokens> {
    const { password, native, email: typed } = request.body;
    const email = emailAddress(typed);
    if (!(await isJustMade(db, email))) throw new Refusal('EMAIL_TAKEN');
    // Uses the rate limit for signing in, so that nobody can guess more passwords here.
    await countCall('signIn', request, email);
    try {
      const device = deviceOf(request, native);
      return await signIn(db, sessions, { email, password }, device, localeOf(request));
    } catch (error) {
      throw error instanceof Refusal && error.code === 'LOGIN_FAILED' ? new Refusal('EMAIL_TAKEN') : error;
    }
  }

  app.post(
    '/auth/login',
    { config: EACH_TIME, schema: { body: LoginBody, response: { 200: AuthResponse } } },
    async (request, reply) => {
      const { body } = request;
      await countCall('signIn', request, body.email.slice(0, MAX_EMAIL_LENGTH));
      const tokens = await signIn(db, sessions, body, deviceOf(request, body.native), localeOf(request));
      return answer(reply, tokens, body.native);
    },
  );

  app.post(
    '/auth/register',
    { config: EACH_TIME, schema: { body: RegisterRequest, response: { 200: AuthResponse } } },
    async (request, reply) => {
      const { body } = request;
      await countCall('signUp', request, body.email.slice(0, MAX_EMAIL_LENGTH));
      const tokens = await signUp(db, sessions, body, deviceOf(request, body.native), localeOf(request));
      return answer(reply, tokens ?? (await signInOnceMore(request)), body.native);
    },
  );

  app.post(
    '/auth/google/session',
    { config: EACH_TIME, schema: { body: GoogleSessionBody, response: { 200: AuthResponse } } },
    async ({ body }, reply) => {
      const tokens = await sessions.take(body.code, body.secret);
      if (!tokens) throw new Refusal('SIGN_IN_REQUIRED');
      return answer(reply, tokens, true);
    },
  );

  app.get('/auth/session', { schema: { response: { 200: SessionProbe } } }, async ({ cookies }, reply) => {
    const access = cookies[ACCESS_COOKIE];
    const refresh = cookies[REFRESH_COOKIE];
    const caller = access ? await sessions.callerOf(access) : 'over';
    if (typeof caller !== 'string') return { user: userRecord(caller), refreshable: true };
    const refreshable = refresh !== undefined && (await sessions.isRenewable(refresh));
    if (!refreshable && (access || refresh)) clearSessionCookies(reply);
    return { refreshable };
  });

  app.get('/auth/me', { onRequest: allow.user, schema: { response: { 200: User } } }, async ({ user }) =>
    userRecord(user),
  );

  app.post(
    '/auth/refresh',
    { config: EACH_TIME, schema: { body: RefreshBody, response: { 200: AuthResponse } } },
    async ({ body, cookies }, reply) => {
      const refreshToken = body.refreshToken ?? cookies[REFRESH_COOKIE];
      const tokens = refreshToken ? await sessions.renew(refreshToken) : null;
      if (tokens) return answer(reply, tokens, body.refreshToken !== undefined);
      clearSessionCookies(reply);
      throw new Refusal('SIGN_IN_REQUIRED');
    },
  );

  app.post(
    '/auth/logout',
    { config: EACH_TIME, schema: { body: RefreshBody, response: NOTHING } },
    async ({ body, cookies }, reply) => {
      clearSessionCookies(reply);
      const refreshToken = body.refreshToken ?? cookies[REFRESH_COOKIE];
      if (refreshToken) await sessions.end(refreshToken);
    },
  );

  app.post(
    '/auth/password/forgot',
    { config: EACH_TIME, schema: { body: ForgotPasswordBody, response: NOTHING } },
    async (request) => {
      const email = emailAddress(request.body.email);
      await countCall('passwordLink', request, email);
      await Promise.all([sendPasswordLink(db, email, request.body.locale), pause(PASSWORD_LINK_MS)]);
    },
  );

  app.get(
    '/auth/password/reset/:token',
    { schema: { params: TokenParams, response: { 200: ResetLinkStatus } } },
    async ({ params }) => ({ status: await linkStatus(db, params.token, PASSWORD_LINKS) }),
  );

  app.post(
    '/auth/password/reset',
    { config: EACH_TIME, schema: { body: ResetPasswordBody, response: { 200: AuthResponse } } },
    async (request, reply) => {
      const { body } = request;
      const tokens = await resetPassword(db, sessions, body, deviceOf(request, body.native));
      return answer(reply, tokens, body.native);
    },
  );

  app.post(
    '/auth/email/confirm',
    { config: ONCE, onRequest: allow.user, schema: { body: ConfirmEmailBody, response: { 200: User } } },
    async ({ body, user }) => {
      await confirmEmail(db, user, body.token);
      return recordOf(user.id);
    },
  );

  app.post(
    '/auth/locale',
    { config: ONCE, onRequest: allow.anyone, schema: { body: LocaleBody, response: NOTHING } },
    async ({ caller, body }) => {
      if (caller) await db.update(users).set({ locale: body.locale }).where(eq(users.id, caller.id));
    },
  );

  app.post(
    '/auth/devices',
    { config: ONCE, onRequest: allow.user, schema: { body: DeviceRegistration, response: NOTHING } },
    async ({ user, body }) => {
      const owner = { userId: user.id, sessionId: user.sessionId, platform: body.platform };
      await db
        .insert(pushDevices)
        .values({ token: body.token, ...owner })
        .onConflictDoUpdate({ target: pushDevices.token, set: owner });
      // A phone's new push token replaces its former one.
      const former = and(eq(pushDevices.sessionId, user.sessionId), ne(pushDevices.token, body.token));
      await db.delete(pushDevices).where(former);
    },
  );

  // Needs no session, because a phone sends this right after signing out. The push token itself is the credential.
  app.delete(
    '/auth/devices/:token',
    { config: ONCE, schema: { params: TokenParams, response: NOTHING } },
    async ({ params }) => {
      await db.delete(pushDevices).where(eq(pushDevices.token, params.token));
    },
  );
};
