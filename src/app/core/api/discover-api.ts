import { Injectable } from '@angular/core';
import type { Observable } from 'rxjs';
import type {
  AlertEventPage,
  AlertEventsQuery,
  AlertLinkQuery,
  AlertRequest,
  AlertRule,
  Convention,
  Flash,
  FlashQuery,
  FromQuery,
  GuestSpot,
  GuestSpotCity,
  GuestSpotsQuery,
  WalkIn,
  WalkInClaim,
  WalkInClaimed,
  WalkInCount,
  WalkInsQuery,
  WantedPost,
} from '../../../../contract/discovery.ts';
import type { ProjectTokensQuery } from '../../../../contract/shared.ts';
import { path } from '../http/http.ts';
import { ApiClient } from './api-client.ts';

/**
 * The boards of flash designs, wanted posts, open slots, guest spots and conventions, and the client's
 * alerts.
 */
@Injectable({ providedIn: 'root' })
export class DiscoverApi extends ApiClient {
  walkInCount(params: FromQuery = {}): Observable<WalkInCount> {
    return this.getOpen('/walk-ins/count', params);
  }

  walkIns(params: WalkInsQuery = {}): Observable<WalkIn[]> {
    return this.get('/walk-ins', params);
  }

  claimWalkIn(id: string, body: WalkInClaim): Observable<WalkInClaimed> {
    return this.post(path`/walk-ins/${id}/claim`, body);
  }

  guestSpots(params: GuestSpotsQuery = {}): Observable<GuestSpot[]> {
    return this.getOpen('/guest-spots', params);
  }

  guestSpotCities(): Observable<GuestSpotCity[]> {
    return this.getOpen('/guest-spots/cities');
  }

  conventions(params: FromQuery = {}): Observable<Convention[]> {
    return this.getOpen('/events', { kind: 'CONVENTION', ...params });
  }

  flash(params: FlashQuery = {}): Observable<Flash[]> {
    return this.get('/flash', { includeSold: true, ...params });
  }

  flashItem(id: string): Observable<Flash> {
    return this.getOpen(path`/flash/${id}`);
  }

  wanted(params: ProjectTokensQuery = {}): Observable<WantedPost[]> {
    return this.get('/wanted', params);
  }

  wantedPost(id: string): Observable<WantedPost> {
    return this.get(path`/wanted/${id}`);
  }

  /** With the parameters of an emailed link, returns the alerts of that email address. */
  alerts(link: AlertLinkQuery = {}): Observable<AlertRule[]> {
    return this.get('/alerts', { ...link, waitlists: true });
  }

  createAlert(body: AlertRequest): Observable<AlertRule> {
    return this.post('/alerts', body);
  }

  notifyWhenFlashAvailable(flashId: string, email?: string): Observable<AlertRule> {
    return this.createAlert({ kind: 'FLASH_AVAILABLE', flashId, ...(email && { email }) });
  }

  /** `artistId` can also be the artist's slug. */
  notifyWhenBooksOpen(artistId: string, email?: string): Observable<AlertRule> {
    return this.createAlert({ kind: 'ARTIST_BOOKS', artistId, ...(email && { email }) });
  }

  setAlertActive(id: string, active: boolean, link: AlertLinkQuery = {}): Observable<AlertRule> {
    return this.patch(path`/alerts/${id}`, { active }, link);
  }

  deleteAlert(id: string, link: AlertLinkQuery = {}): Observable<void> {
    return this.delete(path`/alerts/${id}`, link);
  }

  alertEvents(params: AlertEventsQuery = {}): Observable<AlertEventPage> {
    return this.get('/me/alert-events', params);
  }
}
