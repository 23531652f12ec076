import { Injectable } from '@angular/core';
import type { Observable } from 'rxjs';
import type { ConsentQuestionnaire } from '../../../../contract/consents.ts';
import type {
  ClaimBody,
  DirectoryCitiesQuery,
  DirectoryCityList,
  DirectoryQuery,
  DirectoryResult,
  PublicArtistProfile,
  PublicStudio,
  WaitlistBody,
} from '../../../../contract/directory.ts';
import type { AlertRequest, AlertRule } from '../../../../contract/discovery.ts';
import type { PreRegBody, PreRegTicket, PreRegUpdateBody } from '../../../../contract/preregistrations.ts';
import type { StudioIntakeBody, StudioIntakeResult } from '../../../../contract/projects.ts';
import { path } from '../http/http.ts';
import { ApiClient } from './api-client.ts';

/** Everything that visitors can do without an account. */
@Injectable({ providedIn: 'root' })
export class PublicApi extends ApiClient {
  directory(params: DirectoryQuery = {}): Observable<DirectoryResult> {
    return this.getOpen('/artists', params);
  }

  /** Artists with an account within 100 km, nearest first. */
  nearbyArtists(params: DirectoryQuery = {}, size = 5): Observable<DirectoryResult> {
    return this.directory({
      ...params,
      availability: 'on_platform',
      sort: 'near',
      withinKm: 100,
      pageSize: size,
    });
  }

  cities(params: DirectoryCitiesQuery = {}): Observable<DirectoryCityList> {
    return this.getOpen('/artists/cities', params);
  }

  artistPage(slug: string): Observable<PublicArtistProfile> {
    return this.getOpen(path`/artists/${slug}`);
  }

  claimProfile(slug: string, body: ClaimBody): Observable<void> {
    return this.post(path`/artists/${slug}/claim`, body);
  }

  notifyWhenClaimed(slug: string, email?: string): Observable<AlertRule> {
    const body: AlertRequest = { kind: 'ARTIST_CLAIMED', unclaimedSlug: slug, ...(email && { email }) };
    return this.post('/alerts', body);
  }

  joinWaitlist(slug: string, body: WaitlistBody): Observable<void> {
    return this.post(path`/waitlist/${slug}`, body);
  }

  studioPage(slug: string): Observable<PublicStudio> {
    return this.getOpen(path`/studios/p/${slug}`);
  }

  sendStudioIntake(slug: string, body: StudioIntakeBody): Observable<StudioIntakeResult> {
    return this.post(path`/studios/p/${slug}/requests`, body);
  }

  consentByToken(token: string): Observable<ConsentQuestionnaire> {
    return this.getOpen(path`/consents/${token}`);
  }

  preRegister(body: PreRegBody): Observable<PreRegTicket> {
    return this.http.post<PreRegTicket>(`${this.apiBase}/preregistrations`, body);
  }

  preRegUpdate(id: string, body: PreRegUpdateBody): Observable<void> {
    return this.http.patch<void>(this.apiBase + path`/preregistrations/${id}`, body);
  }
}
