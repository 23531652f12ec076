import { Injectable } from '@angular/core';
import { type Observable, tap } from 'rxjs';
import type { KnownClient } from '../../../../contract/calendar.ts';
import type {
  Consent,
  ConsentList,
  ConsentPatch,
  ConsentTab,
  SentConsent,
} from '../../../../contract/consents.ts';
import type { DateKey, HoursRule, Pagination, UrlAnswer } from '../../../../contract/shared.ts';
import type {
  AgendaEntry,
  BookingCheck,
  BookingCheckBody,
  CounterSnapshot,
  StudioBookingBody,
  StudioCalendar,
  StudioCalendarQuery,
} from '../../../../contract/studio-agenda.ts';
import type {
  ArchiveBody,
  AssignBody,
  StudioRequest,
  StudioRequestCounts,
  StudioRequestDetail,
  StudioRequestState,
} from '../../../../contract/studio-requests.ts';
import type {
  GuestBody,
  GuestPatch,
  InviteBody,
  MemberPatch,
  NewStationBody,
  RemoveMemberQuery,
  Station,
  StationPatch,
  StudioGuest,
  TeamMember,
  TeamMemberDetail,
} from '../../../../contract/studio-team.ts';
import type {
  CreatedStudio,
  JoinedStudio,
  MyStudios,
  OpeningHoursBody,
  OutsideHours,
  Studio,
  StudioCreateBody,
  StudioOverview,
  StudioPhoto,
  StudioPhotoBody,
  StudioPreferencesPatch,
  StudioProfilePatch,
} from '../../../../contract/studios.ts';
import { BACKGROUND_REQUEST, path, type QueryRecord, WITH_CREDENTIALS } from '../http/http.ts';
import { ApiClient } from './api-client.ts';
import { membershipCheck } from './membership-check.ts';

/** Studios and their teams, as members see them. For an artist's own workspace, see `ArtistApi`. */
@Injectable({ providedIn: 'root' })
export class StudiosApi extends ApiClient {
  private readonly checkMembership = membershipCheck();

  /**
   * Only failed GET requests trigger a check of the membership. That is enough, because every page of a
   * studio starts by loading data.
   */
  protected override get<T>(path: string, query?: QueryRecord): Observable<T> {
    return super.get<T>(path, query).pipe(tap({ error: this.checkMembership }));
  }

  // Studios

  mine(): Observable<MyStudios> {
    return this.get('/studios/mine');
  }

  create(body: StudioCreateBody): Observable<CreatedStudio> {
    return this.post('/studios', body);
  }

  acceptInvitation(token: string): Observable<JoinedStudio> {
    return this.post('/studios/invitations/accept', { token });
  }

  studio(studioId: string): Observable<Studio> {
    return this.get(path`/studios/${studioId}`);
  }

  saveProfile(studioId: string, body: StudioProfilePatch): Observable<Studio> {
    return this.patch(path`/studios/${studioId}`, body);
  }

  savePreferences(studioId: string, body: StudioPreferencesPatch): Observable<Studio> {
    return this.put(path`/studios/${studioId}/preferences`, body);
  }

  photos(studioId: string): Observable<StudioPhoto[]> {
    return this.get(path`/studios/${studioId}/photos`);
  }

  addPhoto(studioId: string, body: StudioPhotoBody): Observable<StudioPhoto> {
    return this.post(path`/studios/${studioId}/photos`, body);
  }

  removePhoto(studioId: string, photoId: string): Observable<void> {
    return this.delete(path`/studios/${studioId}/photos/${photoId}`);
  }

  openingHours(studioId: string): Observable<HoursRule[]> {
    return this.get(path`/studios/${studioId}/hours`);
  }

  setOpeningHours(studioId: string, body: OpeningHoursBody): Observable<HoursRule[]> {
    return this.put(path`/studios/${studioId}/hours`, body);
  }

  outsideHours(studioId: string): Observable<OutsideHours> {
    return this.get(path`/studios/${studioId}/hours/outside`);
  }

  overview(studioId: string): Observable<StudioOverview> {
    return this.get(path`/studios/${studioId}/overview`);
  }

  // Client requests at the studio's desk

  requests(
    studioId: string,
    state: StudioRequestState = 'UNASSIGNED',
    pagination: Pagination = {},
  ): Observable<StudioRequest[]> {
    return this.get(path`/studios/${studioId}/requests`, { stato: state, ...pagination });
  }

  requestCounts(studioId: string): Observable<StudioRequestCounts> {
    return this.get(path`/studios/${studioId}/requests/counts`);
  }

  request(studioId: string, requestId: string): Observable<StudioRequestDetail> {
    return this.get(path`/studios/${studioId}/requests/${requestId}`);
  }

  assignRequest(studioId: string, requestId: string, body: AssignBody): Observable<StudioRequest> {
    return this.post(path`/studios/${studioId}/requests/${requestId}/assign`, body);
  }

  archiveRequest(studioId: string, requestId: string, body: ArchiveBody): Observable<void> {
    return this.post(path`/studios/${studioId}/requests/${requestId}/archive`, body);
  }

  reopenRequest(studioId: string, requestId: string): Observable<StudioRequest> {
    return this.post(path`/studios/${studioId}/requests/${requestId}/reopen`);
  }

  // Agenda and counter

  agenda(studioId: string, params: StudioCalendarQuery): Observable<StudioCalendar> {
    return this.get(path`/studios/${studioId}/calendar`, params);
  }

  /** Returns the conflicts that a booking would have, without saving anything. */
  checkBooking(studioId: string, body: BookingCheckBody): Observable<BookingCheck> {
    return this.post(path`/studios/${studioId}/calendar/bookings/check`, body, BACKGROUND_REQUEST);
  }

  createBooking(studioId: string, body: StudioBookingBody): Observable<AgendaEntry> {
    return this.post(path`/studios/${studioId}/calendar/bookings`, body);
  }

  /** Doesn't use `get`, which would leave out an empty search. */
  clients(studioId: string, search: string): Observable<KnownClient[]> {
    const options = { ...WITH_CREDENTIALS, params: { q: search } };
    return this.http.get<KnownClient[]>(this.apiBase + path`/studios/${studioId}/clients`, options);
  }

  counter(studioId: string): Observable<CounterSnapshot> {
    return this.get(path`/studios/${studioId}/counter`);
  }

  // Team, stations and guests

  team(studioId: string): Observable<TeamMember[]> {
    return this.get(path`/studios/${studioId}/team`);
  }

  member(studioId: string, memberId: string): Observable<TeamMemberDetail> {
    return this.get(path`/studios/${studioId}/team/${memberId}`);
  }

  inviteMember(studioId: string, body: InviteBody): Observable<TeamMember> {
    return this.post(path`/studios/${studioId}/team`, body);
  }

  updateMember(studioId: string, memberId: string, body: MemberPatch): Observable<void> {
    return this.patch(path`/studios/${studioId}/team/${memberId}`, body);
  }

  removeMember(studioId: string, memberId: string, query: RemoveMemberQuery = {}): Observable<void> {
    return this.delete(path`/studios/${studioId}/team/${memberId}`, query);
  }

  stations(studioId: string, day: DateKey): Observable<Station[]> {
    return this.get(path`/studios/${studioId}/stations`, { giorno: day });
  }

  addStation(studioId: string, body: NewStationBody): Observable<void> {
    return this.post(path`/studios/${studioId}/stations`, body);
  }

  updateStation(studioId: string, stationId: string, body: StationPatch): Observable<Station> {
    return this.patch(path`/studios/${studioId}/stations/${stationId}`, body);
  }

  removeStation(studioId: string, stationId: string): Observable<void> {
    return this.delete(path`/studios/${studioId}/stations/${stationId}`);
  }

  guests(studioId: string): Observable<StudioGuest[]> {
    return this.get(path`/studios/${studioId}/guests`);
  }

  addGuest(studioId: string, body: GuestBody): Observable<StudioGuest> {
    return this.post(path`/studios/${studioId}/guests`, body);
  }

  updateGuest(studioId: string, guestId: string, body: GuestPatch): Observable<StudioGuest> {
    return this.patch(path`/studios/${studioId}/guests/${guestId}`, body);
  }

  removeGuest(studioId: string, guestId: string): Observable<void> {
    return this.delete(path`/studios/${studioId}/guests/${guestId}`);
  }

  // Consent forms

  consents(studioId: string, tab: ConsentTab = 'oggi', pagination: Pagination = {}): Observable<ConsentList> {
    return this.get(path`/studios/${studioId}/consents`, { tab, ...pagination });
  }

  consent(studioId: string, consentId: string): Observable<Consent> {
    return this.get(path`/studios/${studioId}/consents/${consentId}`);
  }

  updateConsent(studioId: string, consentId: string, body: ConsentPatch): Observable<Consent> {
    return this.patch(path`/studios/${studioId}/consents/${consentId}`, body);
  }

  /** Returns the URL of the printable form. With `autoprint`, it opens the print dialog. */
  consentPrintUrl(studioId: string, consentId: string, autoprint = false): string {
    const url = path`/studios/${studioId}/consents/${consentId}/print`;
    return this.apiBase + url + (autoprint ? '?autoprint=1' : '');
  }

  consentPrintHtml(studioId: string, consentId: string): Observable<string> {
    return this.http.get(this.consentPrintUrl(studioId, consentId), {
      ...WITH_CREDENTIALS,
      responseType: 'text',
    });
  }

  /** Returns a URL that prints the form. It works once, for a short time and without a session. */
  consentPrintLink(studioId: string, consentId: string): Observable<UrlAnswer> {
    return this.post(path`/studios/${studioId}/consents/${consentId}/print/link`);
  }

  sendConsent(studioId: string, consentId: string): Observable<SentConsent> {
    return this.post(path`/studios/${studioId}/consents/${consentId}/send`);
  }

  consentFillLink(studioId: string, consentId: string): Observable<UrlAnswer> {
    return this.get(path`/studios/${studioId}/consents/${consentId}/fill-link`);
  }

  markConsentSigned(studioId: string, consentId: string): Observable<Consent> {
    return this.post(path`/studios/${studioId}/consents/${consentId}/signed`);
  }
}
