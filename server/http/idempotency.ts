/**
 * Idempotency keys. A request with an `Idempotency-Key` header runs in one transaction, which also stores its
 * response. A retry with the same key returns the stored response and changes nothing. A refused request
 * stores nothing, so that a retry can succeed.
 */
import { eq, lt } from 'drizzle-orm';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { lockOpenAccount } from '../auth/person.ts';
import { linkHash } from '../auth/tokens.ts';
import { HOUR, isoNow } from '../base/clock.ts';
import { HttpError } from '../base/errors.ts';
import type { Database } from '../database/connect.ts';
import { runInRequestTransaction } from '../database/request-transaction.ts';
import { idempotencyKeys } from '../database/schema/accounts.ts';

/** Stored responses to guests are protected by nothing but the key, so it must be hard to guess. */
const KEY = /^[\w-]{16,64}$/;

export const SAFE_METHODS: ReadonlySet<string> = new Set(['GET', 'HEAD', 'OPTIONS']);

/** Makes all writing routes idempotent, except those with `config: NOT_IDEMPOTENT`. */
export function registerIdempotency(app: FastifyInstance, db: Database): void {
  app.addHook('onRoute', (route) => {
    const { method, url, config, schema, handler } = route;
    const isReading = [method].flat().every((each) => SAFE_METHODS.has(each));
    if (isReading || config?.idempotent === false) return;
    if (!schema?.response) {
      throw new Error(
        `${String(method)} ${url} writes: give it a response schema or \`config: NOT_IDEMPOTENT\`.`,
      );
    }
    route.handler = async function (request, reply) {
      const handle = () => handler.call(this, request, reply);
      const key = keyOf(request);
      if (!key) return handle();
      const call = { key, userId: request.caller?.id };
      const { status, body } = await runInRequestTransaction(db, (tx) =>
        executeOnce(tx, call, handle, reply),
      );
      reply.code(status ?? 200);
      return body === null ? undefined : reply.type('application/json; charset=utf-8').send(body);
    };
  });
}

/**
 * Hashes the key with the caller and the request, so that nobody gets a response to another user or another
 * request.
 */
function keyOf({ headers, caller, method, url, body }: FastifyRequest): string | null {
  const key = headers['idempotency-key'];
  if (typeof key !== 'string' || !KEY.test(key)) return null;
  return linkHash([caller?.id, key, method, url, JSON.stringify(body)].join(' '));
}

type StoredResponse = Pick<typeof idempotencyKeys.$inferSelect, 'status' | 'body'>;

async function executeOnce(
  tx: Database,
  { key, userId }: { key: string; userId?: string },
  handle: () => unknown,
  reply: FastifyReply,
): Promise<StoredResponse> {
  // A concurrent request with the same key waits here until the first one has finished.
  const [known] = await tx
    .insert(idempotencyKeys)
    .values({ key })
    .onConflictDoUpdate({ target: idempotencyKeys.key, set: { key } })
    .returning();
  if (known.status !== null) return known;
  const result = await handle();
  // The account may have been closed during the request: refuse, so that no data is left behind.
  if (userId && !(await lockOpenAccount(tx, userId))) throw new HttpError('SIGN_IN_REQUIRED');
  const status = reply.statusCode;
  const body = result === undefined ? null : String(reply.serialize(result));
  await tx.update(idempotencyKeys).set({ status, body, userId }).where(eq(idempotencyKeys.key, key));
  return { status, body };
}

/** Deletes stored responses after an hour. Clients don't retry for longer. */
export async function deleteExpiredIdempotencyKeys(db: Database): Promise<void> {
  await db.delete(idempotencyKeys).where(lt(idempotencyKeys.givenAt, isoNow(-HOUR)));
}
