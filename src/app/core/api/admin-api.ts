import { Injectable } from '@angular/core';
import type { Observable } from 'rxjs';
import type {
  ClaimsQuery,
  ProfileClaim,
  RejectClaimBody,
  UnclaimedProfile,
  UnclaimedProfileBody,
} from '../../../../contract/admin.ts';
import type { PreRegistration } from '../../../../contract/preregistrations.ts';
import { path } from '../http/http.ts';
import { ApiClient } from './api-client.ts';

@Injectable({ providedIn: 'root' })
export class AdminApi extends ApiClient {
  /** `preRegistrations` as a spreadsheet (CSV). */
  readonly preRegistrationTable = this.file('/admin/preregistrations/table', 'preregistrazioni.csv');

  claims(params: ClaimsQuery = {}): Observable<ProfileClaim[]> {
    return this.get('/admin/claims', params);
  }

  approveClaim(id: string): Observable<void> {
    return this.post(path`/admin/claims/${id}/approve`);
  }

  rejectClaim(id: string, body: RejectClaimBody = {}): Observable<void> {
    return this.post(path`/admin/claims/${id}/reject`, body);
  }

  unclaimed(): Observable<UnclaimedProfile[]> {
    return this.get('/admin/unclaimed');
  }

  upsertUnclaimed(body: UnclaimedProfileBody): Observable<UnclaimedProfile> {
    return this.post('/admin/unclaimed', body);
  }

  removeUnclaimed(slug: string): Observable<void> {
    return this.delete(path`/admin/unclaimed/${slug}`);
  }

  preRegistrations(): Observable<PreRegistration[]> {
    return this.get('/admin/preregistrations');
  }
}
