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
import { HttpError } from '../../base/errors.ts';
import { localeOf } from '../../base/languages.ts';
import { NO_CONTENT, NOT_IDEMPOTENT, type RoutePlugin } from '../../base/services.ts';
import { pushDevices, users } from '../../database/schema/accounts.ts';
import { confirmEmail, isJustMade, resetPassword, sendPasswordLink, signIn, signUp } from './accounts.ts';
import { deviceOf } from './device.ts';
import { googleRoutes } from './google-routes.ts';
import { linkStatus } from './links.ts';

/** Minimum response time. A known email address takes longer to process, which would reveal that it has an account. */
const PASSWORD_LINK_MS = 250;

export const authRoutes: RoutePlugin = async (app, services) => {
  const { db, rateLimit } = services;
  const { sessions } = app;

  await app.register(googleRoutes, services);

  async function recordOf(userId: string): Promise<User> {
    const person = await findPerson(db, userId);
    if (!person) throw new HttpError('SIGN_IN_REQUIRED');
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
   * Signs the user in if they repeat a sign-up whose response was lost. Such an account was created a moment ago, with
   * the same password.
   */
  async function signInOnceMore(request: FastifyRequest<{ Body: RegisterRequest }>): Promise<Tokens> {
    const { password, native, email: typed } = request.body;
    const email = emailAddress(typed);
    if (!(await isJustMade(db, email))) throw new HttpError('EMAIL_TAKEN');
    // Uses the rate limit for signing in, so that nobody can guess more passwords here.
    await rateLimit('signIn', request, email);
    try {
      const device = deviceOf(request, native);
      return await signIn(db, sessions, { email, password }, device, localeOf(request));
    } catch (error) {
      throw error instanceof HttpError && error.code === 'LOGIN_FAILED'
        ? new HttpError('EMAIL_TAKEN')
        : error;
    }
  }

  app.post(
    '/auth/login',
    { config: NOT_IDEMPOTENT, schema: { body: LoginBody, response: { 200: AuthResponse } } },
    async (request, reply) => {
      const { body } = request;
      await rateLimit('signIn', request, body.email.slice(0, MAX_EMAIL_LENGTH));
      const tokens = await signIn(db, sessions, body, deviceOf(request, body.native), localeOf(request));
      return answer(reply, tokens, body.native);
    },
  );

  app.post(
    '/auth/register',
    { config: NOT_IDEMPOTENT, schema: { body: RegisterRequest, response: { 200: AuthResponse } } },
    async (request, reply) => {
      const { body } = request;
      await rateLimit('signUp', request, body.email.slice(0, MAX_EMAIL_LENGTH));
      const tokens = await signUp(db, sessions, body, deviceOf(request, body.native), localeOf(request));
      return answer(reply, tokens ?? (await signInOnceMore(request)), body.native);
    },
  );

  app.post(
    '/auth/google/session',
    { config: NOT_IDEMPOTENT, schema: { body: GoogleSessionBody, response: { 200: AuthResponse } } },
    async ({ body }, reply) => {
      const tokens = await sessions.take(body.code, body.secret);
      if (!tokens) throw new HttpError('SIGN_IN_REQUIRED');
      return answer(reply, tokens, true);
    },
  );

  app.get('/auth/session', { schema: { response: { 200: SessionProbe } } }, async ({ cookies }, reply) => {
    const access = cookies[ACCESS_COOKIE];
    const refresh = cookies[REFRESH_COOKIE];
    const caller = access && (await sessions.callerOf(access));
    if (caller) return { user: userRecord(caller), refreshable: true };
    const refreshable = refresh !== undefined && (await sessions.isRenewable(refresh));
    if (!refreshable && (access || refresh)) clearSessionCookies(reply);
    return { refreshable };
  });

  app.get('/auth/me', { onRequest: allow.user, schema: { response: { 200: User } } }, async ({ user }) =>
    userRecord(user),
  );

  app.post(
    '/auth/refresh',
    { config: NOT_IDEMPOTENT, schema: { body: RefreshBody, response: { 200: AuthResponse } } },
    async ({ body, cookies }, reply) => {
      const refreshToken = body.refreshToken ?? cookies[REFRESH_COOKIE];
      const tokens = refreshToken ? await sessions.renew(refreshToken) : null;
      if (tokens) return answer(reply, tokens, body.refreshToken !== undefined);
      clearSessionCookies(reply);
      throw new HttpError('SIGN_IN_REQUIRED');
    },
  );

  app.post(
    '/auth/logout',
    { config: NOT_IDEMPOTENT, schema: { body: RefreshBody, response: NO_CONTENT } },
    async ({ body, cookies }, reply) => {
      clearSessionCookies(reply);
      const refreshToken = body.refreshToken ?? cookies[REFRESH_COOKIE];
      if (refreshToken) await sessions.end(refreshToken);
    },
  );

  app.post(
    '/auth/password/forgot',
    { config: NOT_IDEMPOTENT, schema: { body: ForgotPasswordBody, response: NO_CONTENT } },
    async (request) => {
      const email = emailAddress(request.body.email);
      await rateLimit('passwordLink', request, email);
      await Promise.all([sendPasswordLink(db, email, request.body.locale), pause(PASSWORD_LINK_MS)]);
    },
  );

  app.get(
    '/auth/password/reset/:token',
    { schema: { params: TokenParams, response: { 200: ResetLinkStatus } } },
    async ({ params }) => ({ status: await linkStatus(db, params.token) }),
  );

  app.post(
    '/auth/password/reset',
    { config: NOT_IDEMPOTENT, schema: { body: ResetPasswordBody, response: { 200: AuthResponse } } },
    async (request, reply) => {
      const { body } = request;
      const tokens = await resetPassword(db, sessions, body, deviceOf(request, body.native));
      return answer(reply, tokens, body.native);
    },
  );

  app.post(
    '/auth/email/confirm',
    {
      onRequest: allow.user,
      schema: { body: ConfirmEmailBody, response: { 200: User } },
    },
    async ({ body, user }) => {
      await confirmEmail(db, user, body.token);
      return recordOf(user.id);
    },
  );

  app.post(
    '/auth/locale',
    { onRequest: allow.anyone, schema: { body: LocaleBody, response: NO_CONTENT } },
    async ({ caller, body }) => {
      if (caller) await db.update(users).set({ locale: body.locale }).where(eq(users.id, caller.id));
    },
  );

  app.post(
    '/auth/devices',
    { onRequest: allow.user, schema: { body: DeviceRegistration, response: NO_CONTENT } },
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
    { schema: { params: TokenParams, response: NO_CONTENT } },
    async ({ params }) => {
      await db.delete(pushDevices).where(eq(pushDevices.token, params.token));
    },
  );
};
