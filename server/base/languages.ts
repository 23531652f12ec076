import type { FastifyRequest } from 'fastify';
import { isLocale, type LocaleCode } from '../../src/app/domain/locales.ts';

/** The first supported language in the `Accept-Language` header, or else Italian. */
export function localeOf({ headers }: Pick<FastifyRequest, 'headers'>): LocaleCode {
  const wished = headers['accept-language']?.split(',').map((each) => each.trim().slice(0, 2).toLowerCase());
  return wished?.find(isLocale) ?? 'it';
}
