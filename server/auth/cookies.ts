import type { FastifyReply } from 'fastify';
import type { Tokens } from './sessions.ts';

export const ACCESS_COOKIE = 'vellora_access';
export const REFRESH_COOKIE = 'vellora_refresh';

/** Cookie that scripts can read. The app asks the server who is signed in only if this cookie is set. */
const SESSION_MARK = 'vellora_session';

const PATH = '/api';

/**
 * All cookies last as long as the session. An expired access token must still arrive, or the server would treat the
 * user as signed out.
 */
export function setSessionCookies(reply: FastifyReply, tokens: Tokens): void {
  const options = { path: PATH, maxAge: tokens.lifetime };
  reply.setCookie(ACCESS_COOKIE, tokens.access, options);
  reply.setCookie(REFRESH_COOKIE, tokens.refresh, options);
  reply.setCookie(SESSION_MARK, '1', { ...options, path: '/', httpOnly: false });
}

export function clearSessionCookies(reply: FastifyReply): void {
  for (const name of [ACCESS_COOKIE, REFRESH_COOKIE]) reply.clearCookie(name, { path: PATH });
  reply.clearCookie(SESSION_MARK, { path: '/' });
}
