import { randomUUID } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import multipart from '@fastify/multipart';
import files from '@fastify/static';
import type { FastifyRequest } from 'fastify';
import { MediaUploadQuery, UrlAnswer, type MediaKind } from '../../../contract/shared.ts';
import { allow } from '../../auth/access.ts';
import { describeError, HttpError } from '../../base/errors.ts';
import { NOT_IDEMPOTENT, type RoutePlugin } from '../../base/services.ts';
import { IMAGE_FOLDERS } from '../../media/convert.ts';
import { publicImageUrl, storeImage } from '../../media/images.ts';

/** Guests can upload these, because they describe their idea before they sign up. */
const GUESTS_SEND: readonly MediaKind[] = ['reference', 'attachment'];

export const mediaRoutes: RoutePlugin = async (app, { db, settings, rateLimit }) => {
  const folder = join(settings.dataDir, 'media');
  await mkdir(folder, { recursive: true });
  const makeFolder = (each: string) => mkdir(join(settings.dataDir, each), { recursive: true });
  const made = await Promise.allSettled(IMAGE_FOLDERS.map(makeFolder));
  const failed = made.find((each) => each.status === 'rejected');
  if (failed) {
    const error = describeError(failed.reason);
    app.log.error({ error }, `Folders could not be created in ${folder}: uploads may fail`);
  }

  await app.register(multipart, {
    throwFileSizeLimit: false,
    limits: { files: 1, fields: 0, fileSize: settings.uploadMaxMb * 1024 * 1024 },
  });
  await app.register(files, {
    root: folder,
    prefix: '/media/',
    decorateReply: false,
    index: false,
    // Files never change, since new content gets a new name.
    immutable: true,
    maxAge: '365d',
    setHeaders: (reply) => reply.header('x-content-type-options', 'nosniff'),
  });

  app.post(
    '/media/upload',
    {
      config: NOT_IDEMPOTENT,
      onRequest: allow.anyone,
      schema: { querystring: MediaUploadQuery, response: { 200: UrlAnswer } },
    },
    async (request) => {
      const { kind } = request.query;
      const owner = GUESTS_SEND.includes(kind) ? request.caller : request.user;
      await rateLimit('upload', request);
      const path = await withUpload(request, (file) =>
        storeImage(db, settings.dataDir, file, { kind, userId: owner?.id }),
      );
      return { url: publicImageUrl(path) };
    },
  );
};

/** Keeps the upload on disk instead of in memory while it is processed, as ten large photos may arrive at once. */
async function withUpload<T>(request: FastifyRequest, work: (file: string) => Promise<T>): Promise<T> {
  const file = join(tmpdir(), `vellora-${randomUUID()}`);
  try {
    await receive(request, file).catch(refuseBrokenForm);
    return await work(file);
  } finally {
    await rm(file, { force: true });
  }
}

async function receive(request: FastifyRequest, file: string): Promise<void> {
  const upload = await request.file();
  if (!upload) throw new HttpError('IMAGE_TYPE');
  await pipeline(upload.file, createWriteStream(file));
  if (upload.file.truncated) throw new HttpError('IMAGE_TOO_LARGE');
}

/**
 * Reports broken forms and lost connections as the client's error. Other errors with a code, e.g. from the disk, are
 * the server's.
 */
function refuseBrokenForm(error: unknown): never {
  const isOurs = error instanceof Error && 'code' in error && error.code !== 'ECONNRESET';
  throw isOurs ? error : new HttpError('INVALID');
}
