import { DrizzleQueryError } from 'drizzle-orm';
import type { FastifyReply, FastifyRequest } from 'fastify';
import { ERRORS, type ApiError, type ErrorCode } from '../../contract/shared.ts';

type Details = Omit<ApiError, 'code' | 'statusCode' | 'message'> & { message?: string };

/** An error response. Can be thrown anywhere below a route. */
export class HttpError extends Error {
  readonly code: ErrorCode;
  readonly status: number;
  readonly details: Details;

  /** Pass `status` or `message` only to override the defaults of the code. */
  constructor(code: ErrorCode, details: Details & { status?: number } = {}) {
    super(code);
    const { status = ERRORS[code].status, ...rest } = details;
    this.code = code;
    this.status = status;
    this.details = rest;
  }
}

/** Sends whatever was thrown as an `ApiError`, without any message of the framework or the database. */
export function errorHandler(error: unknown, request: FastifyRequest, reply: FastifyReply): void {
  const refusal = error instanceof HttpError ? error : new HttpError(codeOf(error));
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

/** Names a request in the log by the pattern of its route, because its URL may contain tokens. */
export function callName({ method, routeOptions }: FastifyRequest): string {
  return `${method} ${routeOptions?.url ?? '(unknown)'}`;
}

/** Maps any other error to an error code. The framework marks client errors with a 4xx status. */
function codeOf(error: unknown): ErrorCode {
  // Foreign-key violation: a record named in the request has been deleted meanwhile, or the caller's own
  // account.
  if (sqlState(error) === '23503') return 'STATE_CHANGED';
  const status = error instanceof Error && 'statusCode' in error ? Number(error.statusCode) : 500;
  if (status === 404) return 'NOT_FOUND';
  return status >= 400 && status < 500 ? 'INVALID' : 'INTERNAL';
}

/** Returns the message only for validation errors. Others may quote the URL, with the tokens in it. */
function faultOf(error: unknown): unknown {
  if (!(error instanceof Error && 'code' in error)) return 'unknown';
  return error.code === 'FST_ERR_VALIDATION' ? error.message : error.code;
}

/** Describes an error for the log. Leaves out the values of a query, which are personal data and secrets. */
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

/** Name of the database constraint that was violated, or null for any other error. */
export const violatedConstraint = (error: unknown) => toldByDatabase(error, 'constraint');

/** The error's code, such as PostgreSQL's `23503` or Node's `ECONNREFUSED`, or null if it has none. */
export const sqlState = (error: unknown) => toldByDatabase(error, 'code');

function toldByDatabase(error: unknown, field: 'constraint' | 'code'): string | null {
  const cause = error instanceof DrizzleQueryError ? error.cause : error;
  const value: unknown = cause instanceof Error ? Reflect.get(cause, field) : null;
  return typeof value === 'string' ? value : null;
}
