import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import type { Database } from '../database/connect.ts';
import type { RateLimit } from './rate-limits.ts';
import type { Settings } from './settings.ts';

/** Dependencies that every route plugin receives. */
export interface Services {
  readonly settings: Settings;
  readonly db: Database;
  readonly rateLimit: RateLimit;
}

declare module 'fastify' {
  interface FastifyContextConfig {
    readonly idempotent?: false;
  }
}

/**
 * For POST, PUT, PATCH and DELETE routes that set cookies, return links or files, count refused requests, call other
 * servers, work in batches, or only read. All other routes with these methods run in one transaction, and a retry gets
 * the same response: see `idempotency.ts`.
 */
export const NOT_IDEMPOTENT = { idempotent: false } as const;

/** Responses of a route that returns nothing when it succeeds. */
export const NO_CONTENT = { 204: Type.Null() };

/** The routes of one area, declared without the prefix `/api`. */
export type RoutePlugin = FastifyPluginAsyncTypebox<Services>;
