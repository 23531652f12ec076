import type { FastifyReply } from 'fastify';
import type { Tokens } from './sessions.ts';

export const ACCESS_COOKIE = 'vellora_access';
export const REFRESH_COOKIE = 'vellora_refresh';

/** Tells the app that there is a session, so that it asks who is signed in only where somebody may be. */
const SESSION_MARK = 'vellora_session';

const PATH = '/api';

/**
 * All live as long as the session: an access token that has run out must still arrive, or its
 * owner would pass for a guest.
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
