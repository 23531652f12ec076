import { Injectable } from '@angular/core';
import type { Observable } from 'rxjs';
import type {
  Account,
  AccountPatch,
  AddressProof,
  ArtistProfileBody,
  ChangeEmailBody,
  ChangePasswordBody,
  DeleteAccountBody,
  DeviceSession,
  NotificationSettings,
  NotificationSettingsBody,
  PendingEmail,
  RevokedSessions,
} from '../../../../contract/account.ts';
import type { User } from '../../../../contract/auth.ts';
import { NO_IDEMPOTENCY_KEY, path, WITH_CREDENTIALS } from '../http/http.ts';
import { ApiClient } from './api-client.ts';

@Injectable({ providedIn: 'root' })
export class AccountApi extends ApiClient {
  /** All data that Vellora stores about the user. */
  readonly dataExport = this.file('/me/export', 'vellora-dati.json');

  account(): Observable<Account> {
    return this.get('/me/account');
  }

  updateMe(body: AccountPatch): Observable<User> {
    return this.patch('/me', body);
  }

  changeEmail(body: ChangeEmailBody): Observable<PendingEmail> {
    return this.post('/me/email', body, NO_IDEMPOTENCY_KEY);
  }

  /** Emails the user a confirmation link, unless the email address is already confirmed. */
  proveAddress(): Observable<AddressProof> {
    return this.post('/me/email/proof');
  }

  changePassword(body: ChangePasswordBody): Observable<RevokedSessions> {
    return this.post('/me/password', body, NO_IDEMPOTENCY_KEY);
  }

  sessions(): Observable<DeviceSession[]> {
    return this.get('/me/sessions');
  }

  revokeSession(id: string): Observable<void> {
    return this.delete(path`/me/sessions/${id}`);
  }

  revokeOtherSessions(): Observable<void> {
    return this.post('/me/sessions/revoke-others');
  }

  notificationSettings(): Observable<NotificationSettings> {
    return this.get('/me/notifications');
  }

  saveNotificationSettings(body: NotificationSettingsBody): Observable<NotificationSettings> {
    return this.put('/me/notifications', body);
  }

  deleteAccount(body: DeleteAccountBody): Observable<void> {
    return this.http.delete<void>(`${this.apiBase}/me`, { ...WITH_CREDENTIALS, ...NO_IDEMPOTENCY_KEY, body });
  }

  createArtistProfile(body: ArtistProfileBody = {}): Observable<void> {
    return this.post('/me/artist-profile', body);
  }
}
