import { brotliCompress, constants } from 'node:zlib';
import type { onSendHookHandler } from 'fastify';
import { isThisMachine } from './limits.ts';

/** Packing a smaller answer takes longer than sending what it saves. */
const WORTH_IT = 4000;

/** The boards of a busy marketplace are hundreds of kilobytes, which say nearly the same again and again. */
export const packLargeAnswers: onSendHookHandler<unknown> = (request, reply, payload, done) => {
  const isLarge = typeof payload === 'string' && payload.length >= WORTH_IT;
  const takesPacked = /\bbr\b/.test(request.headers['accept-encoding'] ?? '');
  if (!isLarge || !takesPacked || isThisMachine(request.ip)) return done(null, payload);

  const varying = [reply.getHeader('vary') ?? [], 'accept-encoding'].flat().join(', ');
  reply.header('content-encoding', 'br').header('vary', varying).removeHeader('content-length');
  brotliCompress(payload, { params: { [constants.BROTLI_PARAM_QUALITY]: 4 } }, done);
};
