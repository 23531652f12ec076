import { and, eq, notInArray } from 'drizzle-orm';
import type { FastifyBaseLogger } from 'fastify';
import type { DeviceRegistration, PushData } from '../../contract/auth.ts';
import type { Database } from '../database/connect.ts';
import { outbox, pushDevices } from '../database/schema/accounts.ts';

export interface Push {
  /** The same on every try: a phone shows a repetition in the place of the first. */
  readonly id: string;
  readonly userId: string;
  /** The phones that have got it already. */
  readonly reached: readonly string[];
  readonly title: string;
  readonly text?: string;
  /** What the phone opens. */
  readonly data: Pick<PushData, 'path'>;
}

/** The app is no longer on this phone. */
export class PhoneGone extends Error {}

/** The provider won't take this message, however often it is asked. */
export class PushRefused extends Error {}

/** Hands a push to the provider of a phone. Whatever else it fails with, another try may help. */
export type SendToPhone = (token: string, push: Push) => Promise<void>;

/** Phones without a provider get nothing. */
export type Providers = Readonly<Partial<Record<DeviceRegistration['platform'], SendToPhone | null>>>;

interface Way {
  readonly db: Database;
  readonly providers?: Providers;
  readonly log: FastifyBaseLogger;
}

/** Sends a push to all phones of its reader that haven't got it. Fails when one of them has to be tried again. */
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
