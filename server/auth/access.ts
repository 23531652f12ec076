import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import type { StudioPermissions } from '../../contract/studios.ts';
import { Refusal } from '../base/errors.ts';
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
    /** Who calls, null for a guest. Read behind any word of `allow`. */
    caller: Caller | null;
    /** The signed-in account. */
    user: Caller;
    /** The signed-in artist. */
    artist: ArtistRef;
    /** The caller as a member of the studio in the address. */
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
 * Who may call a route: `app.get('/me/account', { onRequest: allow.user, schema }, async ({ user }) => …)`.
 * A route without one of these words ignores the session.
 */
export const allow = {
  /** With or without a session. One that has run out is refused, so that the app renews it and asks again. */
  anyone: (request: FastifyRequest) => identify(request),
  /** The same for an address that a browser comes back to: no app is there to renew a session first. */
  anyoneInTab: (request: FastifyRequest) => identify(request, request.cookies[REFRESH_COOKIE]),
  user: checked((request) => request.user),
  artist: checked((request) => request.artist),
  admin: checked(refuseOthersThanStaff),
  /** An active member of the studio `:studioId`, with at least one of the permissions when some are named. */
  member: (...permissions: Permission[]) => checked((request) => refuseWithout(permissions, request)),
  /**
   * The same for an address that opens in a tab of its own, where no app renews a session first, or in the browser
   * of a phone by its key.
   */
  userInTab: checkedInTab((request) => request.user),
  adminInTab: checkedInTab(refuseOthersThanStaff),
  memberInTab: (...permissions: Permission[]) =>
    checkedInTab((request) => refuseWithout(permissions, request)),
};

function refuseOthersThanStaff({ user }: FastifyRequest): void {
  if (!user.isAdmin) throw new Refusal('FORBIDDEN');
}

function refuseWithout(permissions: readonly Permission[], { member }: FastifyRequest): void {
  if (permissions.length && !permissions.some((permission) => member.permissions[permission])) {
    throw new Refusal('FORBIDDEN');
  }
}

function checked(check: (request: FastifyRequest) => unknown) {
  return async (request: FastifyRequest): Promise<void> => {
    await identify(request);
    check(request);
  };
}

function checkedInTab(check: (request: FastifyRequest) => unknown) {
  return async (request: FastifyRequest, reply: FastifyReply): Promise<void> => {
    const { key } = request.query as { key?: unknown };
    if (key === undefined) {
      await identify(request, request.cookies[REFRESH_COOKIE]);
    } else {
      const [path] = request.url.split('?');
      const { sessions, webOrigin } = request.server;
      request.caller = await sessions.callerWithKey(String(key), path);
      // No app is there to say what has happened.
      if (!request.caller) return void (await reply.redirect(`${webOrigin}/link-scaduto`));
    }
    check(request);
  };
}

/** With a header a request is judged by that alone, whatever cookies come along. */
const accessTokenOf = ({ headers, cookies }: FastifyRequest) =>
  headers.authorization?.replace(/^Bearer /i, '') ?? cookies[ACCESS_COOKIE];

/** The session that a call belongs to, perhaps one that is over: told by its token alone, without the database. */
export function sessionOf(request: FastifyRequest): string | null {
  const token = accessTokenOf(request);
  return token === undefined ? null : request.server.sessions.idIn(token);
}

async function identify(request: FastifyRequest, refreshToken?: string): Promise<void> {
  const token = accessTokenOf(request);
  if (token === undefined) return;
  const caller = await request.server.sessions.callerOf(token, refreshToken);
  if (typeof caller === 'string') throw new Refusal('SIGN_IN_REQUIRED');
  request.caller = caller;
}

/** Teaches requests to say who calls. Each answer refuses where the caller isn't that. */
export function knowCallers(app: FastifyInstance, { db, settings }: Services): void {
  app.decorate('sessions', new Sessions(db, settings));
  app.decorate('webOrigin', settings.webOrigin);
  app.decorateRequest('caller', null);
  app.decorateRequest('user', {
    getter() {
      if (!this.caller) throw new Refusal('SIGN_IN_REQUIRED');
      return this.caller;
    },
  });
  app.decorateRequest('artist', {
    getter() {
      if (!this.user.artist) throw new Refusal('FORBIDDEN');
      return this.user.artist;
    },
  });
  app.decorateRequest('member', {
    getter() {
      const { studioId } = this.params as { studioId?: string };
      const studio = this.user.studios.find(({ id }) => id === studioId);
      if (!studio) throw new Refusal('NOT_FOUND');
      const { memberId, role } = studio;
      return { id: memberId, studioId: studio.id, role, permissions: PERMISSIONS[role] };
    },
  });
}
