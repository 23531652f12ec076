import { basename, dirname, resolve } from 'node:path';
import type { FastifyInstance } from 'fastify';

/**
 * Serves the Android test package that the download page links to. Register it after `servePages`, which
 * provides `sendFile`.
 */
export function serveAndroidPackage(app: FastifyInstance, file: string | null): void {
  if (!file) return;
  const path = resolve(file);
  app.get('/download/vellora-test.apk', (_request, reply) =>
    reply.type('application/vnd.android.package-archive').sendFile(basename(path), dirname(path)),
  );
}
