import { Injectable } from '@angular/core';
import type { Observable } from 'rxjs';
import type { Thread, ThreadItem, ThreadMessageBody, ThreadQuery } from '../../../../contract/threads.ts';
import { path } from '../http/http.ts';
import { ApiClient } from './api-client.ts';

/**
 * The conversation about a request, from the client's and the artist's side. Pages send messages through
 * `MessageQueue`.
 */
@Injectable({ providedIn: 'root' })
export class ThreadsApi extends ApiClient {
  clientThread(token: string, artistSlug: string, params: ThreadQuery = {}): Observable<Thread> {
    return this.get(path`/me/projects/${token}/artists/${artistSlug}/thread`, params);
  }

  postClientMessage(token: string, artistSlug: string, body: ThreadMessageBody): Observable<ThreadItem> {
    return this.post(path`/me/projects/${token}/artists/${artistSlug}/thread/messages`, body);
  }

  artistThread(requestId: string, params: ThreadQuery = {}): Observable<Thread> {
    return this.get(path`/studio/requests/${requestId}/thread`, params);
  }

  postArtistMessage(requestId: string, body: ThreadMessageBody): Observable<ThreadItem> {
    return this.post(path`/studio/requests/${requestId}/thread/messages`, body);
  }
}
