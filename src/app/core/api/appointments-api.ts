import { Injectable } from '@angular/core';
import type { Observable } from 'rxjs';
import { MAX_KNOWN_TOKENS } from '../../../../contract/limits.ts';
import type { AppointmentList, RescheduleRequestBody } from '../../../../contract/projects.ts';
import { encodeSegment, path } from '../http/http.ts';
import { ApiClient } from './api-client.ts';

/** A client's appointments. */
@Injectable({ providedIn: 'root' })
export class AppointmentsApi extends ApiClient {
  appointments(projectTokens: readonly string[] = []): Observable<AppointmentList> {
    return this.get('/me/appointments', { tokens: projectTokens.slice(0, MAX_KNOWN_TOKENS) });
  }

  /** Returns the URL of an appointment's calendar file. With `key`, it opens without a session. */
  icsUrl(id: string, key?: string | null): string {
    const query = key ? `?t=${encodeSegment(key)}` : '';
    return this.apiBase + path`/me/appointments/${id}/ics` + query;
  }

  requestReschedule(id: string, body: RescheduleRequestBody = {}): Observable<void> {
    return this.post(path`/me/appointments/${id}/reschedule-request`, body);
  }
}
