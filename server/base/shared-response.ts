import type { onRequestHookHandler } from 'fastify';

/**
 * For responses that are the same for everybody. A page rendered on the server passes them on to the browser,
 * which would otherwise request them again. They are never cached beyond that.
 */
export const sameForAll: onRequestHookHandler = (_request, reply, done) => {
  reply.header('cache-control', 'public, max-age=0, must-revalidate');
  done();
};
