import type { FastifyReply } from 'fastify';
import type { Tokens } from './sessions.ts';

export const ACCESS_COOKIE = 'vellora_access';
export const REFRESH_COOKIE = 'vellora_refresh';

const PATH = '/api';

/**
 * Both cookies live as long as the session: an access token that has run out must still arrive, or its
 * owner would pass for a guest.
 */
export function setSessionCookies(reply: FastifyReply, tokens: Tokens): void {
  const options = { path: PATH, maxAge: tokens.lifetime };
  reply.setCookie(ACCESS_COOKIE, tokens.access, options);
  reply.setCookie(REFRESH_COOKIE, tokens.refresh, options);
}

export function clearSessionCookies(reply: FastifyReply): void {
  for (const name of [ACCESS_COOKIE, REFRESH_COOKIE]) reply.clearCookie(name, { path: PATH });
}
