import { brotliCompress, constants } from 'node:zlib';
import type { FastifyRequest, onSendHookHandler } from 'fastify';
import { isThisMachine } from '../base/rate-limits.ts';

/** Minimum length of a response worth compressing. Below it, compression takes longer than it saves. */
const COMPRESSION_THRESHOLD = 4000;

export const acceptsBrotli = ({ headers }: FastifyRequest): boolean =>
  /\bbr\b/.test(headers['accept-encoding'] ?? '');

/**
 * Compresses large responses. The boards of a busy marketplace are hundreds of kilobytes of repetitive JSON.
 */
export const compressLargeResponses: onSendHookHandler<unknown> = (request, reply, payload, done) => {
  const isLarge = typeof payload === 'string' && payload.length >= COMPRESSION_THRESHOLD;
  if (!isLarge || !acceptsBrotli(request) || isThisMachine(request.ip)) return done(null, payload);

  const varying = [reply.getHeader('vary') ?? [], 'accept-encoding'].flat().join(', ');
  reply.header('content-encoding', 'br').header('vary', varying).removeHeader('content-length');
  brotliCompress(payload, { params: { [constants.BROTLI_PARAM_QUALITY]: 4 } }, done);
};
