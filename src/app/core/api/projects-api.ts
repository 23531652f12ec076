import { Injectable } from '@angular/core';
import type { Observable } from 'rxjs';
import { MAX_KNOWN_TOKENS } from '../../../../contract/limits.ts';
import type {
  AcceptBody,
  AcceptResult,
  AnswerBody,
  ClaimedProjects,
  DraftCreateBody,
  DraftPatch,
  Match,
  Project,
  ProjectDetail,
  ProjectFit,
  ReferenceBody,
  Reply,
  SendRequest,
  SendResult,
  SuggestedArtist,
  TakeBackBody,
} from '../../../../contract/projects.ts';
import { BACKGROUND_REQUEST, path } from '../http/http.ts';
import { ApiClient } from './api-client.ts';

/** A client's projects, from the first draft to the artists' replies. */
@Injectable({ providedIn: 'root' })
export class ProjectsApi extends ApiClient {
  createDraft(body: DraftCreateBody = {}): Observable<Project> {
    return this.post('/projects', body);
  }

  draft(token: string): Observable<Project> {
    return this.get(path`/projects/${token}`);
  }

  updateDraft(token: string, patch: DraftPatch): Observable<Project> {
    return this.patch(path`/projects/${token}`, patch);
  }

  addReference(token: string, body: ReferenceBody): Observable<Project> {
    return this.post(path`/projects/${token}/references`, body);
  }

  removeReference(token: string, referenceId: string): Observable<Project> {
    return this.delete(path`/projects/${token}/references/${referenceId}`);
  }

  duplicate(token: string): Observable<Project> {
    return this.post(path`/projects/${token}/duplicate`);
  }

  /** Withdraws a sent project from all recipients, and returns a copy that can be sent again. */
  takeBack(token: string, body: TakeBackBody): Observable<Project> {
    return this.post(path`/me/projects/${token}/take-back`, body);
  }

  deleteDraft(token: string): Observable<void> {
    return this.delete(path`/projects/${token}`);
  }

  matches(token: string): Observable<Match[]> {
    return this.get(path`/projects/${token}/matches`);
  }

  fit(token: string, artistSlug: string): Observable<ProjectFit> {
    return this.get(path`/projects/${token}/fit/${artistSlug}`);
  }

  send(token: string, body: SendRequest = {}): Observable<SendResult> {
    return this.post(path`/projects/${token}/send`, body);
  }

  myProjects(projectTokens: readonly string[] = []): Observable<Project[]> {
    return this.get('/me/projects', { tokens: projectTokens.slice(0, MAX_KNOWN_TOKENS) });
  }

  claimDrafts(projectTokens: readonly string[]): Observable<ClaimedProjects> {
    const body = { tokens: projectTokens.slice(0, MAX_KNOWN_TOKENS) };
    return this.post('/me/projects/claim', body, BACKGROUND_REQUEST);
  }

  project(token: string): Observable<ProjectDetail> {
    return this.get(path`/me/projects/${token}`);
  }

  suggestions(token: string, limit = 3): Observable<SuggestedArtist[]> {
    return this.get(path`/me/projects/${token}/suggestions`, { limit });
  }

  answerQuestion(token: string, artistSlug: string, body: AnswerBody): Observable<Reply> {
    return this.post(path`/me/projects/${token}/artists/${artistSlug}/answer`, body);
  }

  acceptDate(token: string, artistSlug: string, body: AcceptBody): Observable<AcceptResult> {
    return this.post(path`/me/projects/${token}/artists/${artistSlug}/accept`, body);
  }

  requestChange(token: string, artistSlug: string): Observable<Reply> {
    return this.post(path`/me/projects/${token}/artists/${artistSlug}/change-request`);
  }

  withdraw(token: string, artistSlug: string): Observable<Reply> {
    return this.post(path`/me/projects/${token}/artists/${artistSlug}/withdraw`);
  }

  /**
   * Reports that the client never paid the deposit for a cancelled date, so that the conversation can close.
   */
  denyDeposit(token: string, artistSlug: string): Observable<void> {
    return this.post(path`/me/projects/${token}/artists/${artistSlug}/never-paid`);
  }
}
