import AjvCompiler from '@fastify/ajv-compiler';
import type { FastifySchemaCompiler } from 'fastify';
import type { TSchema } from 'typebox';
import { Refusal } from './base/errors.ts';

const build = AjvCompiler();
/** JSON says what it means: a number is a number. */
const forBodies = build({}, { customOptions: { coerceTypes: false } });
/** In an address everything is a text, also numbers and booleans. */
const forAddresses = build({}, { customOptions: { coerceTypes: true } });

/** Checks what comes in against a route's schema, after cleaning its texts. */
export const validatorCompiler: FastifySchemaCompiler<TSchema> = ({ schema, httpPart }) => {
  const validate = (httpPart === 'body' ? forBodies : forAddresses)({ schema });
  return (data: unknown) => {
    const value = cleanTexts(data ?? {});
    if (validate(value) && !Object.values(value as object).some(isEndless)) return { value };
    // What can't be an id is nobody's.
    if (httpPart === 'params') return { error: new Refusal('NOT_FOUND') };
    const [fault] = validate.errors ?? [];
    return { error: new Error(`${httpPart}${fault?.instancePath} ${fault?.message}`) };
  };
};

/** What "1e999" in an address becomes. In a body the schemas refuse it themselves. */
const isEndless = (value: unknown) => typeof value === 'number' && !Number.isFinite(value);

/** Nothing that comes in has so many levels. What lies below is dropped before it exhausts the stack. */
const DEEPEST = 20;

/**
 * Trims every text in place and takes out what a database can't store: NUL characters and halves of
 * surrogate pairs. Passwords count as they were typed.
 */
function cleanTexts(value: unknown, depth = 0): unknown {
  if (typeof value === 'string') return value.replace(/[\0\p{Surrogate}]/gu, '').trim();
  if (value === null || typeof value !== 'object') return value;
  if (depth === DEEPEST) return null;
  const record = value as Record<string, unknown>;
  for (const key of Object.keys(record)) {
    if (!/password$/i.test(key)) record[key] = cleanTexts(record[key], depth + 1);
  }
  return record;
}
