import { Injectable } from '@angular/core';
import type { Observable } from 'rxjs';
import type { MediaKind, UrlAnswer } from '../../../../contract/shared.ts';
import { queryParams, WITH_CREDENTIALS, WITHOUT_KEY } from '../http.ts';
import { ApiClient } from './api-client.ts';

/** Uploads a picture and answers with its address, which the caller puts into its own record. */
@Injectable({ providedIn: 'root' })
export class MediaApi extends ApiClient {
  upload(file: Blob, kind: MediaKind, name?: string): Observable<UrlAnswer> {
    const form = new FormData();
    form.set('file', file, name || (file instanceof File && file.name) || 'image');
    return this.http.post<UrlAnswer>(`${this.apiBase}/media/upload`, form, {
      ...WITH_CREDENTIALS,
      ...WITHOUT_KEY,
      params: queryParams({ kind }),
    });
  }
}
