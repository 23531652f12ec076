/**
 * Artists who want to be notified when the site launches, with their answers to a survey on how they work.
 */
import { and, desc, eq, not, sql } from 'drizzle-orm';
import type {
  PreRegAnswers,
  PreRegBody,
  PreRegistration,
  PreRegTicket,
  PreRegUpdateBody,
} from '../../../contract/preregistrations.ts';
import {
  normalizeSourceCode,
  PREREGISTRATION_LIMITS,
  PREREGISTRATION_SURVEY,
  type PreregistrationQuestion,
} from '../../../src/app/domain/preregistration.ts';
import { beginningOf } from '../../../src/app/domain/short-texts.ts';
import { linkHash, linkToken } from '../../auth/tokens.ts';
import { isoNow } from '../../base/clock.ts';
import { emailAddress } from '../../base/email-address.ts';
import { HttpError } from '../../base/errors.ts';
import type { Database } from '../../database/connect.ts';
import { preregistrations } from '../../database/schema/alerts.ts';

/** Stores a registration. The same email address can register more than once. */
export async function preregister(
  db: Database,
  { name, email, phone, city, instagram, source, website }: PreRegBody,
): Promise<PreRegTicket> {
  emailAddress(email);
  const { token, hash } = linkToken();
  const [{ id }] = await db
    .insert(preregistrations)
    .values({
      ...{ name, email, phone, city, instagram },
      tokenHash: hash,
      source: normalizeSourceCode(source),
      privacyAt: isoNow(),
      trapped: Boolean(website),
    })
    .returning({ id: preregistrations.id });
  return { id, token };
}

export async function saveAnswers(
  db: Database,
  id: string,
  { token, answers, complete }: PreRegUpdateBody,
): Promise<void> {
  const changes = JSON.stringify(readableAnswers(answers));
  const { completedAt } = preregistrations;
  const changed = await db
    .update(preregistrations)
    .set({
      answers: sql`jsonb_strip_nulls(${preregistrations.answers} || ${changes}::jsonb)`,
      changedAt: isoNow(),
      ...(complete && { completedAt: sql`coalesce(${completedAt}, now())` }),
    })
    .where(and(eq(preregistrations.id, id), eq(preregistrations.tokenHash, linkHash(token))))
    .returning({ id: preregistrations.id });
  if (!changed.length) throw new HttpError('NOT_FOUND');
}

/**
 * Reduces the answers to known questions and options. Null marks a question that was left empty, which deletes an
 * earlier answer.
 */
export function readableAnswers(answers: PreRegAnswers): Record<string, string | string[] | null> {
  const read = Object.entries(answers).flatMap(([id, answer]) => {
    if (isKeyOf(PREREGISTRATION_LIMITS, id)) {
      const text = typeof answer === 'string' ? answer : '';
      return [[id, beginningOf(text, PREREGISTRATION_LIMITS[id]) || null]];
    }
    if (!isKeyOf(PREREGISTRATION_SURVEY, id)) return [];
    const { kind, options, max }: PreregistrationQuestion = PREREGISTRATION_SURVEY[id];
    const chosen = [...new Set([answer].flat())].filter((option) => options.includes(option));
    return [[id, kind === 'one' ? (chosen[0] ?? null) : chosen.length ? chosen.slice(0, max) : null]];
  });
  return Object.fromEntries(read);
}

function isKeyOf<T extends object>(record: T, key: PropertyKey): key is keyof T {
  return Object.hasOwn(record, key);
}

export function listRegistrations(db: Database): Promise<PreRegistration[]> {
  return db
    .select()
    .from(preregistrations)
    .where(not(preregistrations.trapped))
    .orderBy(desc(preregistrations.createdAt), desc(preregistrations.id));
}
