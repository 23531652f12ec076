import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import type { Database } from '../database/connect.ts';
import type { CountCall } from './limits.ts';
import type { Settings } from './settings.ts';

/** What every family of routes is given. */
export interface Services {
  readonly settings: Settings;
  readonly db: Database;
  readonly countCall: CountCall;
}

declare module 'fastify' {
  interface FastifyContextConfig {
    /** Whether a call that comes again under its key does no more. Every route that writes says so. */
    readonly once?: boolean;
  }
}

/** Done once, in one transaction, and answered alike whenever the same call comes again: see `answers.ts`. */
export const ONCE = { once: true } as const;

/**
 * For what sets cookies, hands out links or files, counts what it refuses, asks other servers, works in pieces, or only
 * looks.
 */
export const EACH_TIME = { once: false } as const;

/** The answers of a call that has nothing to say when it succeeds. */
export const NOTHING = { 204: Type.Null() };

/** The routes of one family, written without the `/api` in front. */
export type Family = FastifyPluginAsyncTypebox<Services>;
