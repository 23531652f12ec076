import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import type { StudioPermissions } from '../../contract/studios.ts';
import { HttpError } from '../base/errors.ts';
import type { Services } from '../base/services.ts';
import type { MembershipRow } from '../workplaces/memberships.ts';
import { PERMISSIONS } from '../workplaces/permissions.ts';
import { ACCESS_COOKIE, REFRESH_COOKIE } from './cookies.ts';
import type { ArtistRef } from './person.ts';
import { Sessions, type Caller } from './sessions.ts';

declare module 'fastify' {
  interface FastifyInstance {
    sessions: Sessions;
    webOrigin: string;
  }
  interface FastifyRequest {
    /** The signed-in user, or null if nobody is signed in. Only set on routes that use `allow`. */
    caller: Caller | null;
    /** The signed-in user. Reading it throws a 401 if there is none. */
    user: Caller;
    /** The signed-in artist. Reading it throws a 403 for other users. */
    artist: ArtistRef;
    /** The caller's membership of the studio `:studioId`. Reading it throws a 404 if there is none. */
    member: Member;
  }
}

export interface Member {
  readonly id: string;
  readonly studioId: string;
  readonly role: MembershipRow['role'];
  readonly permissions: StudioPermissions;
}

type Permission = Exclude<keyof StudioPermissions, 'ownOnly'>;

/**
 * Access checks for routes: `app.get('/me/account', { onRequest: allow.user, schema }, async ({ user }) => …)`.
 * A route without one of them ignores the session.
 */
export const allow = {
  /** With or without a session. An expired access token gets a 401, so that the app refreshes it and retries. */
  anyone: (request: FastifyRequest) => identify(request),
  user: checked(({ user }) => user),
  artist: checked(({ artist }) => artist),
  admin: checked(({ user }) => {
    if (!user.isAdmin) throw new HttpError('FORBIDDEN');
  }),
  /** An active member of the studio `:studioId`, with at least one of the permissions if any are given. */
  member: (...permissions: Permission[]) =>
    checked(({ member }) => {
      if (permissions.length && !permissions.some((permission) => member.permissions[permission])) {
        throw new HttpError('FORBIDDEN');
      }
    }),
};

function checked(check: (request: FastifyRequest) => unknown) {
  return async (request: FastifyRequest): Promise<void> => {
    await identify(request);
    check(request);
  };
}

/**
 * Goes before an access check on routes that open in a browser tab, where no app refreshes the tokens:
 * `onRequest: [inTab, allow.user]`. Also accepts a valid refresh token, or a one-time key from `oneTimeUrl`.
 */
export async function inTab(request: FastifyRequest, reply: FastifyReply): Promise<void> {
  const { key } = request.query as { key?: unknown };
  if (key === undefined) return identify(request, request.cookies[REFRESH_COOKIE]);
  const [path] = request.url.split('?');
  const { sessions, webOrigin } = request.server;
  request.caller = await sessions.callerWithKey(String(key), path);
  // Redirect, because the browser would show a bare error response.
  if (!request.caller) await reply.redirect(`${webOrigin}/link-scaduto`);
}

/** If the `Authorization` header is present, cookies are ignored. */
const accessTokenOf = ({ headers, cookies }: FastifyRequest) =>
  headers.authorization?.replace(/^Bearer /i, '') ?? cookies[ACCESS_COOKIE];

/** Returns the session id in the request's access token. Runs no query, so the session may have ended. */
export function sessionOf(request: FastifyRequest): string | null {
  const token = accessTokenOf(request);
  return token === undefined ? null : request.server.sessions.idIn(token);
}

async function identify(request: FastifyRequest, refreshToken?: string): Promise<void> {
  if (request.caller) return;
  const token = accessTokenOf(request);
  if (token === undefined) return;
  request.caller = await request.server.sessions.callerOf(token, refreshToken);
  if (!request.caller) throw new HttpError('SIGN_IN_REQUIRED');
}

/** Adds `caller`, `user`, `artist` and `member` to every request. */
export function registerAuthentication(app: FastifyInstance, { db, settings }: Services): void {
  app.decorate('sessions', new Sessions(db, settings));
  app.decorate('webOrigin', settings.webOrigin);
  app.decorateRequest('caller', null);
  app.decorateRequest('user', {
    getter() {
      if (!this.caller) throw new HttpError('SIGN_IN_REQUIRED');
      return this.caller;
    },
  });
  app.decorateRequest('artist', {
    getter() {
      if (!this.user.artist) throw new HttpError('FORBIDDEN');
      return this.user.artist;
    },
  });
  app.decorateRequest('member', {
    getter() {
      const { studioId } = this.params as { studioId?: string };
      const studio = this.user.studios.find(({ id }) => id === studioId);
      if (!studio) throw new HttpError('NOT_FOUND');
      const { memberId, role } = studio;
      return { id: memberId, studioId: studio.id, role, permissions: PERMISSIONS[role] };
    },
  });
}
