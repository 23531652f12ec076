import { Injectable, inject } from '@angular/core';
import { type Observable, defer, switchMap } from 'rxjs';
import type { MediaKind, UrlAnswer } from '../../../../contract/shared.ts';
import { givenUpAfter, queryParams, WITH_CREDENTIALS, WITHOUT_KEY } from '../http.ts';
import { lighterPicture } from '../lighter-picture.ts';
import { AuthService } from '../session/auth.ts';
import { ApiClient } from './api-client.ts';

/** Below that, drawing it smaller takes longer than it saves. */
const HEAVY = 1_000_000;

/**
 * For how long an upload may go without an answer: the next ones wait for it. A line that is weaker than that is dead, also
 * where four share it.
 */
const ANSWER_MS = 60_000;
const BYTES_PER_MS = 2.5;

/** Uploads a picture and answers with its address, which the caller puts into its own record. */
@Injectable({ providedIn: 'root' })
export class MediaApi extends ApiClient {
  private readonly auth = inject(AuthService);

  upload(file: Blob, kind: MediaKind, name?: string): Observable<UrlAnswer> {
    const send = (picture: Blob) => {
      const form = new FormData();
      form.set('file', picture, name || (file instanceof File && file.name) || 'image');
      return this.http
        .post<UrlAnswer>(`${this.apiBase}/media/upload`, form, {
          ...WITH_CREDENTIALS,
          ...WITHOUT_KEY,
          params: queryParams({ kind }),
        })
        .pipe(givenUpAfter(ANSWER_MS + picture.size / BYTES_PER_MS));
    };
    if (file.size < HEAVY) return send(file);
    return defer(() => lighterPicture(file)).pipe(this.auth.whileSamePerson(), switchMap(send));
  }
}
