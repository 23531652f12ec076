import { Type } from 'typebox';
import {
  ClaimedProjects,
  ClaimProjectsBody,
  DraftCreateBody,
  DraftPatch,
  Match,
  Project,
  ProjectArtistParams,
  ProjectFit,
  ProjectReferenceParams,
  ReferenceBody,
  SendRequest,
  SendResult,
  StudioIntakeBody,
  StudioIntakeResult,
  SuggestedArtist,
  SuggestionsQuery,
  TakeBackBody,
} from '../../../contract/projects.ts';
import { ProjectTokensQuery, SlugParams, TokenParams } from '../../../contract/shared.ts';
import { allow } from '../../auth/access.ts';
import { queueSearch } from '../../base/fair-queue.ts';
import { localeOf } from '../../base/languages.ts';
import { NO_CONTENT, type RoutePlugin } from '../../base/services.ts';
import { fitOf, matchesOf, suggestionsFor } from '../../matching/matches.ts';
import { openProject } from '../../submissions/project-access.ts';
import {
  addReference,
  createDraft,
  deleteDraft,
  duplicateProject,
  removeReference,
  updateDraft,
} from './drafts.ts';
import { claimProjects, listProjects, viewerOf } from './mine.ts';
import { projectRecord } from './records.ts';
import { sendProject } from './sending.ts';
import { sendToStudio } from './studio-intake.ts';
import { takeProjectBack } from './taking-back.ts';

const PROJECT = { params: TokenParams, response: { 200: Project } };

/** A client's projects until they are sent. A project's token is enough to use them without an account. */
export const projectRoutes: RoutePlugin = async (app, { db, rateLimit }) => {
  app.addHook('onRequest', allow.anyone);

  app.post(
    '/projects',
    { schema: { body: DraftCreateBody, response: { 200: Project } } },
    async (request) => {
      await rateLimit('newDraft', request);
      return projectRecord(db, await createDraft(db, request.body, request.caller), request.caller);
    },
  );

  app.get('/projects/:token', { schema: PROJECT }, async ({ params, caller }) =>
    projectRecord(db, await openProject(db, params.token, caller), caller),
  );

  app.patch(
    '/projects/:token',
    { schema: { ...PROJECT, body: DraftPatch } },
    async ({ params, body, caller }) =>
      projectRecord(db, await updateDraft(db, params.token, body, caller), caller),
  );

  app.delete(
    '/projects/:token',
    { schema: { params: TokenParams, response: NO_CONTENT } },
    async ({ params, caller }) => deleteDraft(db, params.token, caller),
  );

  app.post('/projects/:token/duplicate', { schema: PROJECT }, async (request) => {
    const { params, caller } = request;
    await rateLimit('newDraft', request);
    return projectRecord(db, await duplicateProject(db, params.token, caller), caller);
  });

  app.post(
    '/me/projects/:token/take-back',
    { schema: { ...PROJECT, body: TakeBackBody } },
    async (request) => {
      const { params, body, caller } = request;
      await rateLimit('newDraft', request);
      return projectRecord(db, await takeProjectBack(db, params.token, caller, body.secret), caller);
    },
  );

  app.post(
    '/projects/:token/references',
    { schema: { ...PROJECT, body: ReferenceBody } },
    async ({ params, body, caller }) =>
      projectRecord(db, await addReference(db, params.token, body, caller), caller),
  );

  app.delete(
    '/projects/:token/references/:id',
    { schema: { params: ProjectReferenceParams, response: { 200: Project } } },
    async ({ params, caller }) =>
      projectRecord(db, await removeReference(db, params.token, params.id, caller), caller),
  );

  app.get(
    '/projects/:token/matches',
    { schema: { params: TokenParams, response: { 200: Type.Array(Match) } } },
    async ({ params, caller }) => {
      const project = await openProject(db, params.token, caller);
      return queueSearch(() => matchesOf(db, project, caller?.id ?? null));
    },
  );

  app.get(
    '/projects/:token/fit/:artist',
    { schema: { params: ProjectArtistParams, response: { 200: ProjectFit } } },
    async ({ params, caller }) => fitOf(db, await openProject(db, params.token, caller), params.artist),
  );

  app.post(
    '/projects/:token/send',
    {
      schema: { params: TokenParams, body: SendRequest, response: { 200: SendResult } },
    },
    async (request) => {
      const { params, body, caller } = request;
      await rateLimit('visitorWrite', request, body.contactEmail);
      const sent = await sendProject(db, params.token, body, { caller, locale: localeOf(request) });
      const project = await projectRecord(db, sent, caller);
      const artists = project.sent?.artists ?? [];
      return { sent: artists.length, artists, project };
    },
  );

  app.post(
    '/studios/p/:slug/requests',
    {
      schema: { params: SlugParams, body: StudioIntakeBody, response: { 200: StudioIntakeResult } },
    },
    async (request) => {
      const { params, body, caller } = request;
      await rateLimit('visitorWrite', request, body.contactEmail);
      return { assigned: await sendToStudio(db, params.slug, body, { caller, locale: localeOf(request) }) };
    },
  );

  app.get(
    '/me/projects',
    { schema: { querystring: ProjectTokensQuery, response: { 200: Type.Array(Project) } } },
    async (request) => listProjects(db, viewerOf(request)),
  );

  app.post(
    '/me/projects/claim',
    { schema: { body: ClaimProjectsBody, response: { 200: ClaimedProjects } } },
    async ({ body, user }) => claimProjects(db, user, body.tokens),
  );

  app.get(
    '/me/projects/:token/suggestions',
    {
      schema: {
        params: TokenParams,
        querystring: SuggestionsQuery,
        response: { 200: Type.Array(SuggestedArtist) },
      },
    },
    async ({ params, query, caller }) => {
      const project = await openProject(db, params.token, caller);
      return queueSearch(() => suggestionsFor(db, project, query.limit ?? 3));
    },
  );
};
