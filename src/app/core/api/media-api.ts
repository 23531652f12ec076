import { Injectable, inject } from '@angular/core';
import { type Observable, defer, switchMap } from 'rxjs';
import type { MediaKind, UrlAnswer } from '../../../../contract/shared.ts';
import { queryParams, WITH_CREDENTIALS, WITHOUT_KEY } from '../http.ts';
import { lighterPicture } from '../lighter-picture.ts';
import { AuthService } from '../session/auth.ts';
import { ApiClient } from './api-client.ts';

/** Below that, drawing it smaller takes longer than it saves. */
const HEAVY = 1_000_000;

/** Uploads a picture and answers with its address, which the caller puts into its own record. */
@Injectable({ providedIn: 'root' })
export class MediaApi extends ApiClient {
  private readonly auth = inject(AuthService);

  upload(file: Blob, kind: MediaKind, name?: string): Observable<UrlAnswer> {
    const send = (picture: Blob) => {
      const form = new FormData();
      form.set('file', picture, name || (file instanceof File && file.name) || 'image');
      return this.http.post<UrlAnswer>(`${this.apiBase}/media/upload`, form, {
        ...WITH_CREDENTIALS,
        ...WITHOUT_KEY,
        params: queryParams({ kind }),
      });
    };
    if (file.size < HEAVY) return send(file);
    return defer(() => lighterPicture(file)).pipe(this.auth.whileSamePerson(), switchMap(send));
  }
}
