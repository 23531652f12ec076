/**
 * Idempotency keys. A request with an `Idempotency-Key` header runs in one transaction, which also stores its
 * response. A retry with the same key returns the stored response and changes nothing. A refused request
 * stores nothing, so that a retry can succeed.
 */
import { eq, lt } from 'drizzle-orm';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { holdOpen } from '../auth/person.ts';
import { linkHash } from '../auth/tokens.ts';
import { fromNow, HOUR } from '../base/clock.ts';
import { Refusal } from '../base/errors.ts';
import type { Database } from '../database/connect.ts';
import { answers } from '../database/schema/accounts.ts';
import { inOneTransaction } from '../database/whole-calls.ts';

/** Stored responses to guests are protected by nothing but the key, so it must be hard to guess. */
const KEY = /^[\w-]{16,64}$/;

export const READING: ReadonlySet<string> = new Set(['GET', 'HEAD', 'OPTIONS']);

/**
 * Makes routes with `config: ONCE` idempotent. Throws for a writing route that declares neither `ONCE` nor
 * `EACH_TIME`.
 */
export function answerOnce(app: FastifyInstance, db: Database): void {
  app.addHook('onRoute', (route) => {
    const { method, url, config, schema, handler } = route;
    if ([method].flat().every((each) => READING.has(each))) return;
    if (!config || config.once === undefined) {
      throw new Error(`${String(method)} ${url} writes: give it \`config: ONCE\` or \`config: EACH_TIME\`.`);
    }
    if (!config.once) return;
    if (!schema?.response) throw new Error(`${String(method)} ${url} has no schema for the answer to keep.`);
    route.handler = async function (request, reply) {
      const handle = () => handler.call(this, request, reply);
      const key = keyOf(request);
      if (!key) return handle();
      const call = { key, userId: request.caller?.id };
      const { status, body } = await inOneTransaction(db, (tx) => answerTo(tx, call, handle, reply));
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

type Answer = Pick<typeof answers.$inferSelect, 'status' | 'body'>;

async function answerTo(
  tx: Database,
  { key, userId }: { key: string; userId?: string },
  handle: () => unknown,
  reply: FastifyReply,
): Promise<Answer> {
  // A concurrent request with the same key waits here until the first one has finished.
  const [known] = await tx
    .insert(answers)
    .values({ key })
    .onConflictDoUpdate({ target: answers.key, set: { key } })
    .returning();
  if (known.status !== null) return known;
  const result = await handle();
  // The account may have been closed during the request: refuse, so that no data is left behind.
  if (userId && !(await holdOpen(tx, userId))) throw new Refusal('SIGN_IN_REQUIRED');
  const status = reply.statusCode;
  const body = result === undefined ? null : String(reply.serialize(result));
  await tx.update(answers).set({ status, body, userId }).where(eq(answers.key, key));
  return { status, body };
}

/** Deletes stored responses after an hour. Clients don't retry for longer. */
export async function deleteOldAnswers(db: Database): Promise<void> {
  await db.delete(answers).where(lt(answers.givenAt, fromNow(-HOUR)));
}
