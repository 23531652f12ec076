import type { onRequestHookHandler } from 'fastify';

/**
 * For reads that are the same for everybody. A page drawn on the server hands such answers on to the browser,
 * which otherwise would ask for them once more. They are never kept longer than that.
 */
export const sameForAll: onRequestHookHandler = (_request, reply, done) => {
  reply.header('cache-control', 'public, max-age=0, must-revalidate');
  done();
};
