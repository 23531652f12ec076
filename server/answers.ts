/**
 * Whoever hears nothing from the server sends the same call again, under the same key. It does no more, and is answered as
 * the first time: a call with a key is one transaction, in which its answer is written down, too. What is refused leaves
 * nothing behind, and may do better the next time.
 */
import { eq, lt, or, sql } from 'drizzle-orm';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { projectsOf } from './areas/projects/mine.ts';
import { holdOpen, type Person } from './auth/person.ts';
import { linkHash } from './auth/tokens.ts';
import { fromNow, HOUR } from './base/clock.ts';
import { Refusal } from './base/errors.ts';
import type { Database } from './database/connect.ts';
import { answers } from './database/schema/accounts.ts';
import { projects, submissions } from './database/schema/projects.ts';
import { inOneTransaction } from './database/whole-calls.ts';

/** Guests are known by nothing else, so nobody may guess it. */
const KEY = /^[\w-]{16,64}$/;

export const READING: ReadonlySet<string> = new Set(['GET', 'HEAD', 'OPTIONS']);

/** Lets routes answer once that are declared so. One that writes has to say it, or that it doesn't. */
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

/** Nobody gets what somebody else was answered, or the answer to something else. */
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
  // A second call waits here until the first one is through.
  const [known] = await tx
    .insert(answers)
    .values({ key })
    .onConflictDoUpdate({ target: answers.key, set: { key } })
    .returning();
  if (known.status !== null) return known;
  const result = await handle();
  // What somebody was just doing when they closed the account would be left behind.
  if (userId && !(await holdOpen(tx, userId))) throw new Refusal('SIGN_IN_REQUIRED');
  const status = reply.statusCode;
  const body = result === undefined ? null : String(reply.serialize(result));
  await tx.update(answers).set({ status, body, userId }).where(eq(answers.key, key));
  return { status, body };
}

/** Nobody sends the same for longer than that. */
export async function deleteOldAnswers(db: Database): Promise<void> {
  await db.delete(answers).where(lt(answers.givenAt, fromNow(-HOUR)));
}

/** By what an answer to others tells that it speaks of this person. What the person was answered goes with the account. */
export async function marksOf(db: Database, person: Person): Promise<string[]> {
  const requests = await db
    .select({ id: submissions.id, name: projects.contactName })
    .from(projects)
    .leftJoin(submissions, eq(submissions.projectId, projects.id))
    .where(projectsOf(person));
  const marks = [person.name, person.email, ...requests.flatMap(({ id, name }) => [id, name])];
  return [...new Set(marks)].filter((mark) => mark !== null);
}

export async function forgetAnswersWith(tx: Database, marks: readonly string[]): Promise<void> {
  const bearOne = marks.map((mark) => sql`strpos(${answers.body}, ${JSON.stringify(mark)}) > 0`);
  await tx.delete(answers).where(or(sql`false`, ...bearOne));
}
