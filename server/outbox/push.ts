import type { FastifyBaseLogger } from 'fastify';
import type { PushData } from '../../contract/auth.ts';

export interface Push {
  readonly userId: string;
  readonly title: string;
  readonly text: string;
  /** What the phone opens. */
  readonly data: Pick<PushData, 'path'>;
}

/** The one way out for a push. No provider is linked, so none leaves and the outbox counts it as done. */
export async function sendPush({ userId, data }: Push, log: FastifyBaseLogger): Promise<void> {
  log.debug({ userId, path: data.path }, 'a push without a provider');
}
