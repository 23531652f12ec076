import { Injectable } from '@angular/core';
import type { Observable } from 'rxjs';
import type {
  AuthResponse,
  ConfirmEmailBody,
  ForgotPasswordBody,
  ResetLinkStatus,
  ResetPasswordBody,
  User,
} from '../../../../contract/auth.ts';
import { NO_IDEMPOTENCY_KEY, path } from '../http/http.ts';
import { ApiClient } from './api-client.ts';

/** Password reset and email confirmation. `AuthService` handles signing in and out. */
@Injectable({ providedIn: 'root' })
export class AuthApi extends ApiClient {
  requestPasswordReset(body: ForgotPasswordBody): Observable<void> {
    return this.http.post<void>(`${this.apiBase}/auth/password/forgot`, body, NO_IDEMPOTENCY_KEY);
  }

  resetLinkStatus(token: string): Observable<ResetLinkStatus> {
    return this.getOpen(path`/auth/password/reset/${token}`);
  }

  resetPassword(body: ResetPasswordBody): Observable<AuthResponse> {
    return this.post('/auth/password/reset', body, NO_IDEMPOTENCY_KEY);
  }

  confirmEmailChange(body: ConfirmEmailBody): Observable<User> {
    return this.post('/auth/email/confirm', body);
  }
}
