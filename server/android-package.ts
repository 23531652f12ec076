import { basename, dirname, resolve } from 'node:path';
import type { FastifyInstance } from 'fastify';

/** The Android test package, where the download page links to. Behind `servePages`, which knows how to send files. */
export function serveAndroidPackage(app: FastifyInstance, file: string | null): void {
  if (!file) return;
  const path = resolve(file);
  app.get('/download/vellora-test.apk', (_request, reply) =>
    reply.type('application/vnd.android.package-archive').sendFile(basename(path), dirname(path)),
  );
}
