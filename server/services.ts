import type { FastifyPluginAsyncTypebox } from '@fastify/type-provider-typebox';
import { Type } from 'typebox';
import type { Database } from './database/connect.ts';
import type { CountCall } from './limits.ts';
import type { Settings } from './settings.ts';

/** What every family of routes is given. */
export interface Services {
  readonly settings: Settings;
  readonly db: Database;
  readonly countCall: CountCall;
}

/** The answers of a call that has nothing to say when it succeeds. */
export const NOTHING = { 204: Type.Null() };

/** The routes of one family, written without the `/api` in front. */
export type Family = FastifyPluginAsyncTypebox<Services>;
