import { Injectable, inject } from '@angular/core';
import { type Observable, defer, switchMap } from 'rxjs';
import type { MediaKind, UrlAnswer } from '../../../../contract/shared.ts';
import { translate } from '../../domain/translate.ts';
import { ApiClient } from '../api/api-client.ts';
import {
  isNoResponseError,
  NO_IDEMPOTENCY_KEY,
  queryParams,
  responseTimeout,
  WITH_CREDENTIALS,
} from '../http/http.ts';
import { AuthService } from '../session/auth.ts';
import { compressImage } from './compress-image.ts';

/**
 * Size in bytes above which images are scaled down before the upload. For smaller ones, that takes longer
 * than it saves.
 */
const HEAVY = 1_000_000;

/**
 * Timeout of an upload: a fixed time, plus the time that the file takes at this speed. Without a timeout, a
 * dead connection would block the next uploads. The speed is low, because up to four uploads share a
 * connection.
 */
const RESPONSE_TIMEOUT_MS = 60_000;
const BYTES_PER_MS = 2.5;

/**
 * The `failed` option of a `Mutation` that uploads a photo for an unsaved form. Without a response,
 * `Mutation` would ask the user to check whether the photo was stored, but no page shows it yet.
 */
export const photoNotSent = (error: unknown): (() => string) | undefined =>
  isNoResponseError(error)
    ? () => translate('La foto non è partita. Controlla la connessione e riprova.')
    : undefined;

/** Uploads an image and returns its URL, which the caller then saves in its own record. */
@Injectable({ providedIn: 'root' })
export class MediaApi extends ApiClient {
  private readonly auth = inject(AuthService);

  upload(file: Blob, kind: MediaKind, name?: string): Observable<UrlAnswer> {
    const send = (image: Blob) => {
      const form = new FormData();
      form.set('file', image, name || (file instanceof File && file.name) || 'image');
      return this.http
        .post<UrlAnswer>(`${this.apiBase}/media/upload`, form, {
          ...WITH_CREDENTIALS,
          ...NO_IDEMPOTENCY_KEY,
          params: queryParams({ kind }),
        })
        .pipe(responseTimeout(RESPONSE_TIMEOUT_MS + image.size / BYTES_PER_MS));
    };
    if (file.size < HEAVY) return send(file);
    return defer(() => compressImage(file)).pipe(this.auth.whileSameUser(), switchMap(send));
  }
}
