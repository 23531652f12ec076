import { Injectable } from '@angular/core';
import { map, type Observable } from 'rxjs';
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
import type { UrlAnswer } from '../../../../contract/shared.ts';
import { fileNameFromDisposition, path, WITH_CREDENTIALS } from '../http.ts';
import { ApiClient } from './api-client.ts';

/** What browsers call the file with all that is kept about somebody. */
export const EXPORT_FILE = 'vellora-dati.json';

/** Everything that the service keeps about somebody, as a file. */
export interface DataExport {
  blob: Blob;
  filename: string;
}

@Injectable({ providedIn: 'root' })
export class AccountApi extends ApiClient {
  account(): Observable<Account> {
    return this.get('/me/account');
  }

  updateMe(body: AccountPatch): Observable<User> {
    return this.patch('/me', body);
  }

  changeEmail(body: ChangeEmailBody): Observable<PendingEmail> {
    return this.post('/me/email', body);
  }

  /** Mails the account's own address a link that shows whose it is, unless that is known. */
  proveAddress(): Observable<AddressProof> {
    return this.post('/me/email/proof');
  }

  changePassword(body: ChangePasswordBody): Observable<RevokedSessions> {
    return this.post('/me/password', body);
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

  exportData(): Observable<DataExport> {
    return this.http
      .get(`${this.apiBase}/me/export`, { ...WITH_CREDENTIALS, observe: 'response', responseType: 'blob' })
      .pipe(
        map(({ body, headers }) => ({
          blob: body ?? new Blob([], { type: 'application/json' }),
          filename: fileNameFromDisposition(headers.get('Content-Disposition'), EXPORT_FILE),
        })),
      );
  }

  /** Opens once, soon, in a browser where nobody is signed in. */
  exportLink(): Observable<UrlAnswer> {
    return this.post('/me/export/link');
  }

  deleteAccount(body: DeleteAccountBody): Observable<void> {
    return this.http.delete<void>(`${this.apiBase}/me`, { ...WITH_CREDENTIALS, body });
  }

  createArtistProfile(body: ArtistProfileBody = {}): Observable<void> {
    return this.post('/me/artist-profile', body);
  }
}
