import type { FastifyReply, FastifyRequest } from 'fastify';
import { GoogleCallbackQuery, GoogleStartQuery } from '../../../contract/auth.ts';
import type { LocaleCode } from '../../../src/app/domain/locales.ts';
import { setSessionCookies } from '../../auth/cookies.ts';
import { MINUTE, SECOND } from '../../base/clock.ts';
import { describeError, HttpError } from '../../base/errors.ts';
import { localeOf } from '../../base/languages.ts';
import type { RoutePlugin } from '../../base/services.ts';
import type { Database } from '../../database/connect.ts';
import { deviceOf } from './device.ts';
import { googleAccount, GoogleSignIn, type Attempt } from './google.ts';
import { failedReturn, NATIVE_CALLBACK, safeReturnTo } from './return-to.ts';

const CALLBACK = '/auth/google/callback';

/** Holds the state of a Google sign-in for the few minutes that it may take. */
const ATTEMPT_COOKIE = 'vellora_google';
const ATTEMPT_PATH = { path: `/api${CALLBACK}` };

interface StoredAttempt extends Attempt {
  readonly returnTo: string;
  readonly asArtist: boolean;
  readonly locale?: LocaleCode;
  /** Hash of the phone app's secret. Only an app that knows the secret gets the session. */
  readonly secretHash?: string;
}

export const googleRoutes: RoutePlugin = async (app, { db, settings }) => {
  const google = settings.google && new GoogleSignIn(settings.google);

  /** Google returns to the host where the sign-in began, because only that host receives the cookie. */
  const callbackOf = (returnTo: string) =>
    `${returnTo === NATIVE_CALLBACK ? settings.apiOrigin : settings.webOrigin}/api${CALLBACK}`;

  app.get('/auth/google', { schema: { querystring: GoogleStartQuery } }, async (request, reply) => {
    const { intent, lang: locale, secretHash } = request.query;
    const returnTo = safeReturnTo(request.query.returnTo);
    if (!google) return reply.redirect(failedReturn(returnTo));
    try {
      const { address, attempt } = await google.begin(callbackOf(returnTo));
      const stored: StoredAttempt = {
        ...attempt,
        returnTo,
        asArtist: intent === 'ARTIST',
        locale,
        secretHash,
      };
      const maxAge = (10 * MINUTE) / SECOND;
      reply.setCookie(ATTEMPT_COOKIE, JSON.stringify(stored), { ...ATTEMPT_PATH, maxAge });
      return reply.redirect(address);
    } catch (error) {
      return giveUp(request, reply, returnTo, error);
    }
  });

  app.get(CALLBACK, { schema: { querystring: GoogleCallbackQuery } }, async (request, reply) => {
    const attempt = storedAttempt(request);
    reply.clearCookie(ATTEMPT_COOKIE, ATTEMPT_PATH);
    if (!google || !attempt) return reply.redirect(failedReturn(''));
    // The browser could have changed the cookie, so its URL is checked again.
    const returnTo = safeReturnTo(attempt.returnTo);
    try {
      const answer = new URL(callbackOf(returnTo));
      answer.search = new URL(request.url, answer).search;
      const profile = await google.finish(answer, attempt);
      const device = deviceOf(request, returnTo === NATIVE_CALLBACK);
      const { asArtist, locale, secretHash } = attempt;
      const accountOf = (tx: Database) => googleAccount(tx, profile, asArtist, localeOf(request), locale);
      if (device.native && secretHash) {
        const code = await db.transaction(async (tx) =>
          app.sessions.startFor(tx, secretHash, await accountOf(tx), device),
        );
        return reply.redirect(`${NATIVE_CALLBACK}?${new URLSearchParams({ code })}`);
      }
      const tokens = await db.transaction(async (tx) => app.sessions.start(tx, await accountOf(tx), device));
      if (device.native) {
        // Apps built before 2027 have no secret, so another app could intercept this URL with its tokens. Reject them
        // once this line hasn't been logged for three months.
        request.log.info('An app without a secret has signed in with Google');
        const { access, refresh } = tokens;
        return reply.redirect(`${NATIVE_CALLBACK}?${new URLSearchParams({ access, refresh })}`);
      }
      setSessionCookies(reply, tokens);
      return reply.redirect(returnTo);
    } catch (error) {
      return giveUp(request, reply, returnTo, error);
    }
  });
};

function storedAttempt({ cookies }: FastifyRequest): StoredAttempt | null {
  try {
    return JSON.parse(cookies[ATTEMPT_COOKIE] ?? 'null');
  } catch {
    return null;
  }
}

/** Redirects to the sign-in page with an error message, because the browser expects a page. */
function giveUp(
  request: FastifyRequest,
  reply: FastifyReply,
  returnTo: string,
  error: unknown,
): FastifyReply {
  request.log.warn({ error: describeError(error) }, 'A Google sign-in failed');
  const isTaken = error instanceof HttpError && error.code === 'EMAIL_TAKEN';
  return reply.redirect(failedReturn(returnTo, isTaken ? 'account' : 'google'));
}
