import { DrizzleQueryError } from 'drizzle-orm';
import type { FastifyReply, FastifyRequest } from 'fastify';
import { ERRORS, type ApiError, type ErrorCode } from '../../contract/shared.ts';

type Details = Omit<ApiError, 'code' | 'statusCode' | 'message'> & { message?: string };

/** The server says no. Thrown anywhere below a route, it becomes the answer. */
export class Refusal extends Error {
  readonly code: ErrorCode;
  readonly status: number;
  readonly details: Details;

  /** `status` and `message` only where a call answers a code with others than usual. */
  constructor(code: ErrorCode, details: Details & { status?: number } = {}) {
    super(code);
    const { status = ERRORS[code].status, ...rest } = details;
    this.code = code;
    this.status = status;
    this.details = rest;
  }
}

/** Turns whatever was thrown into an `ApiError`. Texts of the framework or the database never get out. */
export function answerError(error: unknown, request: FastifyRequest, reply: FastifyReply): void {
  const refusal = error instanceof Refusal ? error : new Refusal(codeOf(error));
  const call = callName(request);
  if (refusal.status >= 500 && refusal.code !== 'UNAVAILABLE') {
    request.log.error({ error: describeError(error) }, `${call} failed`);
  } else if (refusal !== error) {
    request.log.info(`${call} refused: ${faultOf(error)}`);
  }
  const { code, status, details } = refusal;
  const body: ApiError = { code, statusCode: status, message: ERRORS[code].message, ...details };
  reply.code(status).header('cache-control', 'no-store').type('application/json').send(JSON.stringify(body));
}

/** How a call is logged. Its address may hold tokens, so only the pattern of its route is told. */
export function callName({ method, routeOptions }: FastifyRequest): string {
  return `${method} ${routeOptions?.url ?? '(unknown)'}`;
}

/** What an error that isn't a refusal means: the framework marks the caller's faults with a 4xx status. */
function codeOf(error: unknown): ErrorCode {
  // What the call names has gone meanwhile, perhaps with the caller's own account.
  if (databaseCode(error) === '23503') return 'STATE_CHANGED';
  const status = error instanceof Error && 'statusCode' in error ? Number(error.statusCode) : 500;
  if (status === 404) return 'NOT_FOUND';
  return status >= 400 && status < 500 ? 'INVALID' : 'INTERNAL';
}

/** Only a schema's fault is told in its own words: others may quote the address, with the tokens in it. */
function faultOf(error: unknown): unknown {
  if (!(error instanceof Error && 'code' in error)) return 'unknown';
  return error.code === 'FST_ERR_VALIDATION' ? error.message : error.code;
}

/** An error as it may stand in a log. The values of a query are people's data and secrets: left out. */
export function describeError(error: unknown): Record<string, unknown> {
  if (!(error instanceof Error)) return { message: String(error) };
  const at = error.stack?.split('\n').filter((line) => line.startsWith('    at '));
  if (error instanceof DrizzleQueryError) {
    return { ...describeError(error.cause), query: error.query, at };
  }
  const code = 'code' in error ? error.code : undefined;
  const cause = error.cause === undefined ? undefined : describeError(error.cause);
  return { type: error.name, code, message: error.message, cause, at };
}

/** The name of the constraint that the database refused to break, or null for any other error. */
export const brokenConstraint = (error: unknown) => toldByDatabase(error, 'constraint');

/** PostgreSQL's code for what went wrong, or null for any other error. */
export const databaseCode = (error: unknown) => toldByDatabase(error, 'code');

function toldByDatabase(error: unknown, field: 'constraint' | 'code'): string | null {
  const cause = error instanceof DrizzleQueryError ? error.cause : error;
  const value: unknown = cause instanceof Error ? Reflect.get(cause, field) : null;
  return typeof value === 'string' ? value : null;
}
