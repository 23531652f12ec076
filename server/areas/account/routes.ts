import { and, desc, eq, gt } from 'drizzle-orm';
import type { FastifyRequest } from 'fastify';
import { Type } from 'typebox';
import {
  Account,
  AccountPatch,
  AddressProof,
  ArtistProfileBody,
  ChangeEmailBody,
  ChangePasswordBody,
  DeleteAccountBody,
  DeviceSession,
  NotificationSettings,
  NotificationSettingsBody,
  PendingEmail,
  RevokedSessions,
} from '../../../contract/account.ts';
import { User } from '../../../contract/auth.ts';
import { IdParams } from '../../../contract/shared.ts';
import { DELETE_CONFIRM_WORD } from '../../../src/app/domain/delete-word.ts';
import { allow } from '../../auth/access.ts';
import { clearSessionCookies } from '../../auth/cookies.ts';
import { userRecord } from '../../auth/person.ts';
import { endSessions, liveSessions } from '../../auth/sessions.ts';
import { HOUR, isoNow } from '../../base/clock.ts';
import { emailAddress } from '../../base/email-address.ts';
import { HttpError } from '../../base/errors.ts';
import { localeOf } from '../../base/languages.ts';
import { NO_CONTENT, NOT_IDEMPOTENT, type RoutePlugin } from '../../base/services.ts';
import { sessions, users } from '../../database/schema/accounts.ts';
import { studioMembers } from '../../database/schema/studios.ts';
import { enqueueMail } from '../../outbox/enqueue.ts';
import { createArtist } from '../artist-work/new-artist.ts';
import { hashNewPassword, mailProofLink, personName } from '../sign-in/accounts.ts';
import { maskedIp } from '../sign-in/device.ts';
import { issueLink, killLinks, linkCause, pendingEmail } from '../sign-in/links.ts';
import { isPassword } from '../sign-in/passwords.ts';
import { deleteAccount } from './deletion.ts';
import { notificationSettings, saveSwitchedOff } from './notifications.ts';

export const accountRoutes: RoutePlugin = async (app, { db, rateLimit }) => {
  app.addHook('onRequest', allow.user);

  /**
   * Confirms the user's identity before sensitive changes. Accounts without a password need a recent sign-in instead:
   * somebody who borrows the phone mustn't be able to take over the account.
   */
  async function confirmPassword(request: FastifyRequest, typed = ''): Promise<void> {
    const { id, email, hasPassword, sessionId } = request.user;
    // Also limits accounts without a password, because a change of the email address sends mail to an address that may
    // be a stranger's.
    await rateLimit('signIn', request, email);
    if (!hasPassword) {
      const isRecent = and(eq(sessions.id, sessionId), gt(sessions.createdAt, isoNow(-HOUR)));
      if (!(await db.$count(sessions, isRecent))) throw new HttpError('SIGN_IN_AGAIN');
      return;
    }
    const [account] = await db
      .select({ passwordHash: users.passwordHash })
      .from(users)
      .where(eq(users.id, id));
    // The account was just deleted, on another device or by a double tap.
    if (!account) throw new HttpError('SIGN_IN_REQUIRED');
    if (!(await isPassword(typed, account.passwordHash))) throw new HttpError('WRONG_PASSWORD');
  }

  app.get('/me/account', { schema: { response: { 200: Account } } }, async ({ user }) => {
    const { on, total } = await notificationSettings(db, user.id);
    return {
      name: user.name,
      email: user.email,
      pendingEmail: await pendingEmail(db, user),
      hasPassword: user.hasPassword,
      activeSessions: await db.$count(sessions, liveSessions(user.id)),
      locale: user.locale,
      notifications: { on, total },
    };
  });

  app.patch('/me', { schema: { body: AccountPatch, response: { 200: User } } }, async ({ user, body }) => {
    const changes = { ...body, ...(body.name !== undefined && { name: personName(body.name) }) };
    if (Object.keys(changes).length) await db.update(users).set(changes).where(eq(users.id, user.id));
    // Member lists keep their own copy of the name.
    const { name } = changes;
    if (name) await db.update(studioMembers).set({ name }).where(eq(studioMembers.userId, user.id));
    return userRecord({ ...user, ...changes });
  });

  app.post(
    '/me/email',
    { config: NOT_IDEMPOTENT, schema: { body: ChangeEmailBody, response: { 200: PendingEmail } } },
    async (request) => {
      const { user, body } = request;
      const newEmail = emailAddress(body.newEmail);
      if (newEmail === user.email) throw new HttpError('EMAIL_INVALID');
      await confirmPassword(request, body.password);
      await rateLimit('mailToStranger', request, newEmail);
      if (await db.$count(users, eq(users.email, newEmail))) throw new HttpError('EMAIL_TAKEN');
      await db.transaction(async (tx) => {
        const token = await issueLink(tx, { kind: 'EMAIL', userId: user.id, newEmail });
        const to = { email: newEmail, locale: user.locale ?? 'it' };
        const cause = linkCause('EMAIL', user.id);
        await enqueueMail(tx, { template: 'email-change', to, cause, data: { token, email: newEmail } });
        const warned = { userId: user.id };
        await enqueueMail(tx, { template: 'email-change-asked', to: warned, data: { email: newEmail } });
      });
      return { pendingEmail: newEmail };
    },
  );

  // Sends a verification mail. Some pages hide what other people stored for an email address until it is verified.
  app.post('/me/email/proof', { schema: { response: { 200: AddressProof } } }, async (request) => {
    const { user } = request;
    const locale = user.locale ?? localeOf(request);
    return { waits: await db.transaction((tx) => mailProofLink(tx, user, locale, HOUR)) };
  });

  app.post(
    '/me/password',
    { config: NOT_IDEMPOTENT, schema: { body: ChangePasswordBody, response: { 200: RevokedSessions } } },
    async (request) => {
      const { user, body } = request;
      await confirmPassword(request, body.currentPassword);
      const passwordHash = await hashNewPassword(body.newPassword);
      return db.transaction(async (tx) => {
        await tx.select({ id: users.id }).from(users).where(eq(users.id, user.id)).for('no key update');
        // The account's owner may have ended this session meanwhile.
        if (!(await tx.$count(sessions, eq(sessions.id, user.sessionId)))) {
          throw new HttpError('SIGN_IN_REQUIRED');
        }
        await tx.update(users).set({ passwordHash }).where(eq(users.id, user.id));
        // Includes the link that confirms a new email address: somebody who knew the old password may have requested
        // it.
        await killLinks(tx, user.id);
        return { revokedSessions: await endSessions(tx, user.id, user.sessionId) };
      });
    },
  );

  app.get('/me/sessions', { schema: { response: { 200: Type.Array(DeviceSession) } } }, async ({ user }) => {
    const live = await db
      .select()
      .from(sessions)
      .where(liveSessions(user.id))
      .orderBy(desc(sessions.lastUsedAt));
    return live.map(({ id, userAgent, createdAt, lastUsedAt, ip }) => {
      return { id, current: id === user.sessionId, userAgent, createdAt, lastUsedAt, ipMasked: maskedIp(ip) };
    });
  });

  app.delete(
    '/me/sessions/:id',
    { schema: { params: IdParams, response: NO_CONTENT } },
    async ({ user, params }) => {
      await db.delete(sessions).where(and(eq(sessions.id, params.id), eq(sessions.userId, user.id)));
    },
  );

  app.post('/me/sessions/revoke-others', { schema: { response: NO_CONTENT } }, async ({ user }) => {
    await endSessions(db, user.id, user.sessionId);
  });

  app.get('/me/notifications', { schema: { response: { 200: NotificationSettings } } }, async ({ user }) =>
    notificationSettings(db, user.id),
  );

  app.put(
    '/me/notifications',
    {
      schema: { body: NotificationSettingsBody, response: { 200: NotificationSettings } },
    },
    async ({ user, body }) => saveSwitchedOff(db, user.id, body),
  );

  app.delete(
    '/me',
    { config: NOT_IDEMPOTENT, schema: { body: DeleteAccountBody, response: NO_CONTENT } },
    async (request, reply) => {
      if (request.body.confirm !== DELETE_CONFIRM_WORD) throw new HttpError('CONFIRM_MISSING');
      await confirmPassword(request, request.body.password);
      await deleteAccount(db, request.user, request.log);
      clearSessionCookies(reply);
    },
  );

  app.post(
    '/me/artist-profile',
    { schema: { body: ArtistProfileBody, response: NO_CONTENT } },
    async ({ user, body }) => {
      const displayName = body.displayName || user.name;
      await db.transaction((tx) => createArtist(tx, user.id, { displayName }));
    },
  );
};
