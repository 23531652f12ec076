import { Injectable } from '@angular/core';
import type { Observable } from 'rxjs';
import type {
  ArtistProfile,
  ArtistProfilePatch,
  FlashStatusBody,
  NewFlashBody,
  NewPortfolioItemBody,
  PortfolioItem,
  PortfolioPatch,
  WaitlistEntry,
  WantedBody,
  WantedPatch,
  WorkList,
  WorkQuery,
} from '../../../../contract/artist-work.ts';
import type {
  ArtistBookingBody,
  BlockTimeBody,
  Booking,
  BookingNotesBody,
  BookingStatusBody,
  CalendarGaps,
  CalendarLink,
  CalendarLinkPatch,
  CalendarQuery,
  CalendarRange,
  CloseOpenSlotBody,
  FreeTimesQuery,
  FreeWindow,
  GoogleAnswerBody,
  GapsQuery,
  KnownClient,
  OfferedCount,
  OpenSlot,
  OpenSlotBody,
  OpenSlotClaim,
  OpenSlotMatch,
  RescheduleBody,
  ScheduleBody,
  ScheduleCheck,
  UnavailableBody,
  UnavailablePatch,
  UnavailablePeriod,
  WorkingHoursRule,
} from '../../../../contract/calendar.ts';
import type { Flash, WantedPost } from '../../../../contract/discovery.ts';
import type {
  ArtistRequestDetail,
  ArtistToday,
  AskBody,
  ColleagueList,
  DeclineBody,
  DeclineManyBody,
  FailedRequests,
  GapOffer,
  GapOfferBody,
  PassBody,
  ProposalBody,
  RequestList,
  RequestTab,
} from '../../../../contract/requests.ts';
import type {
  ArtistAccountPatch,
  ArtistNotificationPatch,
  ArtistSettings,
  BookingSettingsPatch,
  BooksPatch,
  BooksSettings,
  PaymentConnection,
  PaymentSettingsPatch,
  RequestSettingsPatch,
  WorkWindowBody,
  WorkWindowPatch,
} from '../../../../contract/settings.ts';
import type { Pagination, UrlAnswer } from '../../../../contract/shared.ts';
import { BACKGROUND_REQUEST, path } from '../http/http.ts';
import { ApiClient } from './api-client.ts';

/** The signed-in artist's own workspace. For shared studios, see `StudiosApi`. */
@Injectable({ providedIn: 'root' })
export class ArtistApi extends ApiClient {
  // Profile and day

  profile(): Observable<ArtistProfile> {
    return this.get('/studio/profile');
  }

  updateProfile(body: ArtistProfilePatch): Observable<ArtistProfile> {
    return this.patch('/studio/profile', body);
  }

  today(pagination: Pagination): Observable<ArtistToday> {
    return this.get('/studio/today', pagination);
  }

  setBooks(body: BooksPatch): Observable<BooksSettings> {
    return this.post('/studio/books', body);
  }

  // Requests

  requests(tab: RequestTab, pagination: Pagination): Observable<RequestList> {
    return this.get('/studio/requests', { tab, ...pagination });
  }

  request(id: string): Observable<ArtistRequestDetail> {
    return this.get(path`/studio/requests/${id}`);
  }

  sendProposal(id: string, body: ProposalBody): Observable<ArtistRequestDetail> {
    return this.post(path`/studio/requests/${id}/proposal`, body);
  }

  askDetail(id: string, body: AskBody): Observable<ArtistRequestDetail> {
    return this.post(path`/studio/requests/${id}/ask`, body);
  }

  declineRequest(id: string, body: DeclineBody): Observable<void> {
    return this.post(path`/studio/requests/${id}/decline`, body);
  }

  declineRequests(body: DeclineManyBody): Observable<FailedRequests> {
    return this.post('/studio/requests/decline-many', body);
  }

  /** Returns the colleagues who could take over the request. */
  colleagues(submissionId: string): Observable<ColleagueList> {
    return this.get('/studio/colleagues', { submissionId });
  }

  passRequest(id: string, body: PassBody): Observable<void> {
    return this.post(path`/studio/requests/${id}/pass`, body);
  }

  noteDeposit(id: string, received: boolean): Observable<ArtistRequestDetail> {
    return this.post(path`/studio/requests/${id}/deposit`, { received });
  }

  reopenRequest(id: string): Observable<ArtistRequestDetail> {
    return this.post(path`/studio/requests/${id}/reopen`);
  }

  reopenRequests(submissionIds: string[]): Observable<FailedRequests> {
    return this.post('/studio/requests/reopen-many', { submissionIds });
  }

  /** Hides requests from the list. With `definitive`, deletes them. */
  removeRequests(submissionIds: string[], definitive = false): Observable<FailedRequests> {
    return this.post('/studio/requests/remove-many', { submissionIds, definitivo: definitive });
  }

  restoreRequests(submissionIds: string[]): Observable<FailedRequests> {
    return this.post('/studio/requests/restore-many', { submissionIds });
  }

  offerGap(id: string, body: GapOfferBody): Observable<GapOffer> {
    return this.post(path`/studio/requests/${id}/offers`, body);
  }

  withdrawGapOffer(id: string, offerId: string): Observable<void> {
    return this.delete(path`/studio/requests/${id}/offers/${offerId}`);
  }

  proposalWindows(params: FreeTimesQuery): Observable<FreeWindow[]> {
    return this.get('/studio/calendar/times', params);
  }

  // Calendar and bookings

  calendar(params: CalendarQuery): Observable<CalendarRange> {
    return this.get('/studio/calendar', params);
  }

  booking(id: string): Observable<Booking> {
    return this.get(path`/studio/calendar/bookings/${id}`);
  }

  rescheduleBooking(id: string, body: RescheduleBody): Observable<void> {
    return this.post(path`/studio/calendar/bookings/${id}/reschedule`, body);
  }

  /** Closes the client's request for another time. The appointment doesn't move. */
  keepBookingDate(id: string): Observable<void> {
    return this.delete(path`/studio/calendar/bookings/${id}/reschedule-request`);
  }

  setBookingStatus(id: string, status: BookingStatusBody['status']): Observable<void> {
    return this.post(path`/studio/calendar/bookings/${id}/status`, { status });
  }

  setBookingNotes(id: string, body: BookingNotesBody): Observable<Booking> {
    return this.put(path`/studio/calendar/bookings/${id}/notes`, body);
  }

  deleteBooking(id: string): Observable<void> {
    return this.delete(path`/studio/calendar/bookings/${id}`);
  }

  createBooking(body: ArtistBookingBody): Observable<void> {
    return this.post('/studio/calendar/bookings', body);
  }

  blockTime(body: BlockTimeBody): Observable<void> {
    return this.post('/studio/calendar/blocked', body);
  }

  unblockTime(id: string): Observable<void> {
    return this.delete(path`/studio/calendar/blocked/${id}`);
  }

  clients(search: string): Observable<KnownClient[]> {
    return this.get('/studio/clients', { q: search });
  }

  gaps(params: GapsQuery): Observable<CalendarGaps> {
    return this.get('/studio/calendar/gaps', params);
  }

  setSchedule(body: ScheduleBody): Observable<WorkingHoursRule[]> {
    return this.put('/studio/calendar/schedule', body);
  }

  checkSchedule(body: ScheduleBody): Observable<ScheduleCheck> {
    return this.post('/studio/calendar/schedule/check-week', body, BACKGROUND_REQUEST);
  }

  addUnavailableDays(body: UnavailableBody): Observable<UnavailablePeriod> {
    return this.post('/studio/unavailable', body);
  }

  updateUnavailableDays(id: string, body: UnavailablePatch): Observable<UnavailablePeriod> {
    return this.patch(path`/studio/unavailable/${id}`, body);
  }

  removeUnavailableDays(id: string): Observable<void> {
    return this.delete(path`/studio/unavailable/${id}`);
  }

  // The linked calendar

  calendarLink(): Observable<CalendarLink> {
    return this.get('/studio/calendar/link');
  }

  connectGoogleCalendar(): Observable<UrlAnswer> {
    return this.post('/studio/calendar/link/google');
  }

  /**
   * Completes the link to Google Calendar on a phone. `body` is the query of the callback URL, which the
   * phone's browser has passed to the app.
   */
  finishGoogleCalendar(body: GoogleAnswerBody): Observable<CalendarLink> {
    return this.post('/studio/calendar/link/google/answer', body);
  }

  updateCalendarLink(body: CalendarLinkPatch): Observable<CalendarLink> {
    return this.patch('/studio/calendar/link', body);
  }

  disconnectCalendar(): Observable<CalendarLink> {
    return this.delete('/studio/calendar/link');
  }

  rotateCalendarFeed(): Observable<CalendarLink> {
    return this.post('/studio/calendar/feed/rotate');
  }

  syncCalendar(): Observable<void> {
    return this.post('/studio/calendar/sync');
  }

  // Open slots

  openSlot(id: string): Observable<OpenSlot> {
    return this.get(path`/studio/open-slots/${id}`);
  }

  publishOpenSlot(body: OpenSlotBody): Observable<OpenSlot> {
    return this.post('/studio/open-slots', body);
  }

  openSlotClaims(id: string): Observable<OpenSlotClaim[]> {
    return this.get(path`/studio/open-slots/${id}/claims`);
  }

  openSlotMatches(id: string): Observable<OpenSlotMatch[]> {
    return this.get(path`/studio/open-slots/${id}/matches`);
  }

  offerOpenSlot(id: string, submissionIds: string[], waitlistIds: string[] = []): Observable<OfferedCount> {
    return this.post(path`/studio/open-slots/${id}/offer`, { submissionIds, waitlistIds });
  }

  closeOpenSlot(id: string, status: CloseOpenSlotBody['status']): Observable<void> {
    return this.post(path`/studio/open-slots/${id}/close`, { status });
  }

  deleteOpenSlot(id: string): Observable<void> {
    return this.delete(path`/studio/open-slots/${id}`);
  }

  // Waiting list, work and wanted posts

  waitlist(): Observable<WaitlistEntry[]> {
    return this.get('/studio/waitlist');
  }

  removeWaitlistEntry(id: string): Observable<void> {
    return this.delete(path`/studio/waitlist/${id}`);
  }

  work(params: WorkQuery = {}): Observable<WorkList> {
    return this.get('/studio/work', params);
  }

  addPortfolioItem(body: NewPortfolioItemBody): Observable<PortfolioItem> {
    return this.post('/studio/work/portfolio', body);
  }

  updatePortfolioItem(id: string, body: PortfolioPatch): Observable<PortfolioItem> {
    return this.patch(path`/studio/work/portfolio/${id}`, body);
  }

  deletePortfolioItem(id: string): Observable<void> {
    return this.delete(path`/studio/work/portfolio/${id}`);
  }

  addFlash(body: NewFlashBody): Observable<Flash> {
    return this.post('/studio/work/flash', body);
  }

  setFlashStatus(id: string, body: FlashStatusBody): Observable<Flash> {
    return this.post(path`/studio/work/flash/${id}/status`, body);
  }

  myWanted(): Observable<WantedPost[]> {
    return this.get('/studio/wanted');
  }

  createWanted(body: WantedBody): Observable<WantedPost> {
    return this.post('/studio/wanted', body);
  }

  updateWanted(id: string, body: WantedPatch): Observable<WantedPost> {
    return this.patch(path`/studio/wanted/${id}`, body);
  }

  deleteWanted(id: string): Observable<void> {
    return this.delete(path`/studio/wanted/${id}`);
  }

  // Settings and payments

  settings(): Observable<ArtistSettings> {
    return this.get('/studio/settings');
  }

  saveBookingSettings(body: BookingSettingsPatch): Observable<ArtistSettings> {
    return this.put('/studio/settings/booking', body);
  }

  savePaymentSettings(body: PaymentSettingsPatch): Observable<ArtistSettings> {
    return this.put('/studio/settings/payments', body);
  }

  saveRequestSettings(body: RequestSettingsPatch): Observable<ArtistSettings> {
    return this.put('/studio/settings/requests', body);
  }

  saveNotificationSettings(body: ArtistNotificationPatch): Observable<ArtistSettings> {
    return this.put('/studio/settings/notifications', body);
  }

  saveAccountSettings(body: ArtistAccountPatch): Observable<ArtistSettings> {
    return this.put('/studio/settings/account', body);
  }

  addWindow(body: WorkWindowBody): Observable<ArtistSettings> {
    return this.post('/studio/settings/windows', body);
  }

  updateWindow(id: string, body: WorkWindowPatch): Observable<ArtistSettings> {
    return this.patch(path`/studio/settings/windows/${id}`, body);
  }

  removeWindow(id: string): Observable<ArtistSettings> {
    return this.delete(path`/studio/settings/windows/${id}`);
  }

  connectPaypal(): Observable<PaymentConnection> {
    return this.post('/studio/payments/paypal/connect');
  }

  disconnectPaypal(): Observable<void> {
    return this.delete('/studio/payments/paypal');
  }
}
