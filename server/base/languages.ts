import type { FastifyRequest } from 'fastify';
import { isLocale, type LocaleCode } from '../../src/app/domain/locales.ts';

/** The language that a guest's browser asks for first, of those that there are. */
export function localeOf({ headers }: Pick<FastifyRequest, 'headers'>): LocaleCode {
  const wished = headers['accept-language']?.split(',').map((each) => each.trim().slice(0, 2).toLowerCase());
  return wished?.find(isLocale) ?? 'it';
}
