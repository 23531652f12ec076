import AjvCompiler from '@fastify/ajv-compiler';
import type { FastifySchemaCompiler } from 'fastify';
import type { TSchema } from 'typebox';
import { HttpError } from '../base/errors.ts';

const build = AjvCompiler();
/** JSON has types, so a string is never converted to a number. */
const forBodies = build({}, { customOptions: { coerceTypes: false } });
/** URL parameters are always strings, so they are converted to the types in the schema. */
const forAddresses = build({}, { customOptions: { coerceTypes: true } });

/** Cleans the strings in incoming data, then validates it against the route's schema. */
export const validatorCompiler: FastifySchemaCompiler<TSchema> = ({ schema, httpPart }) => {
  const validate = (httpPart === 'body' ? forBodies : forAddresses)({ schema });
  return (data: unknown) => {
    const value = cleanTexts(data ?? {});
    if (validate(value) && !Object.values(value as object).some(isEndless)) return { value };
    // An invalid id belongs to no record.
    if (httpPart === 'params') return { error: new HttpError('NOT_FOUND') };
    const [fault] = validate.errors ?? [];
    return { error: new Error(`${httpPart}${fault?.instancePath} ${fault?.message}`) };
  };
};

/** A query parameter such as `1e999` parses to Infinity. In bodies the schema catches it. */
const isEndless = (value: unknown) => typeof value === 'number' && !Number.isFinite(value);

/**
 * Maximum nesting depth. No valid data is nested as deeply. Deeper levels are dropped before they exhaust the
 * stack.
 */
const DEEPEST = 20;

/**
 * Trims all strings in place and removes what the database can't store: NUL characters and lone surrogates.
 * Passwords stay as typed.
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
