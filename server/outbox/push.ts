import { and, eq, notInArray } from 'drizzle-orm';
import type { FastifyBaseLogger } from 'fastify';
import type { DeviceRegistration, PushData } from '../../contract/auth.ts';
import type { Database } from '../database/connect.ts';
import { outbox, pushDevices } from '../database/schema/accounts.ts';

export interface Push {
  /** Stable across retries, so that the phone replaces the notification instead of showing it twice. */
  readonly id: string;
  readonly userId: string;
  /** Tokens of the phones that need no retry. */
  readonly reached: readonly string[];
  readonly title: string;
  readonly text?: string;
  /** The path that a tap opens in the app. */
  readonly data: Pick<PushData, 'path'>;
}

/** The app is no longer installed on this phone. */
export class PhoneGone extends Error {}

/** The provider refuses this notification for good, so a retry is pointless. */
export class PushRefused extends Error {}

/** Sends a notification through the phone's provider. After any other error, a retry may help. */
export type SendToPhone = (token: string, push: Push) => Promise<void>;

/** Phones without a provider get nothing. */
export type Providers = Readonly<Partial<Record<DeviceRegistration['platform'], SendToPhone | null>>>;

interface Way {
  readonly db: Database;
  readonly providers?: Providers;
  readonly log: FastifyBaseLogger;
}

/**
 * Sends a notification to all phones of the user that haven't received it. Throws if one of them needs a
 * retry.
 */
export async function sendPush({ db, providers = {}, log }: Way, push: Push): Promise<void> {
  const { token, platform, userId } = pushDevices;
  const isWaiting = and(eq(userId, push.userId), notInArray(token, [...push.reached]));
  const phones = await db.select({ token, platform }).from(pushDevices).where(isWaiting);

  const tries = await Promise.allSettled(
    phones.map(async (phone) => {
      try {
        await providers[phone.platform]?.(phone.token, push);
      } catch (error) {
        if (error instanceof PhoneGone) await db.delete(pushDevices).where(eq(token, phone.token));
        else if (error instanceof PushRefused) log.error(`push ${push.id} refused: ${error.message}`);
        else throw error;
      }
    }),
  );
  const failure = tries.find((each) => each.status === 'rejected');
  if (!failure) return;
  const done = phones.filter((_, index) => tries[index].status === 'fulfilled');
  const reached = [...push.reached, ...done.map((phone) => phone.token)];
  await db.update(outbox).set({ reached }).where(eq(outbox.id, push.id));
  throw failure.reason;
}
