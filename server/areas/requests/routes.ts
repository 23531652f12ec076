import { and, eq } from 'drizzle-orm';
import {
  ArtistRequestDetail,
  ArtistToday,
  AskBody,
  DepositBody,
  ColleagueList,
  ColleaguesQuery,
  DeclineBody,
  DeclineManyBody,
  GapOffer,
  GapOfferBody,
  GapOfferParams,
  FailedRequests,
  ManyRequestsBody,
  PassBody,
  ProposalBody,
  RemoveManyBody,
  RemoveRequestQuery,
  RequestList,
  RequestListQuery,
} from '../../../contract/requests.ts';
import { IdParams, Pagination } from '../../../contract/shared.ts';
import { allow } from '../../auth/access.ts';
import { HttpError } from '../../base/errors.ts';
import { NO_CONTENT, NOT_IDEMPOTENT, type RoutePlugin } from '../../base/services.ts';
import { isAnyOf } from '../../database/is-any-of.ts';
import { submissions } from '../../database/schema/projects.ts';
import { noteDeposit } from '../../submissions/appointments/received-deposits.ts';
import {
  declineRequests,
  passToColleague,
  reopenRequest,
  reopenRequests,
} from '../../submissions/lifecycle/declining.ts';
import {
  removeRequest,
  removeRequests,
  restoreRequest,
  restoreRequests,
} from '../../submissions/lifecycle/removing.ts';
import { whereRequest } from '../../submissions/locked-submission.ts';
import { offerDate, takeDateBack } from '../../submissions/proposals/gap-offers.ts';
import { propose } from '../../submissions/proposals/proposals.ts';
import { ask } from '../../submissions/proposals/questions.ts';
import { isListed } from '../../submissions/stages.ts';
import { refuseLost } from '../../submissions/views/former-studios.ts';
import { takersOf } from '../../submissions/views/hand-overs.ts';
import { colleaguesOf } from '../../workplaces/colleagues.ts';
import { pageOfTab } from './order.ts';
import { readRequests, requestDetail } from './records.ts';
import { countsOf, readTabs } from './tabs.ts';
import { readToday } from './today.ts';

const MANY = { body: ManyRequestsBody, response: { 200: FailedRequests } };
const DETAIL = { params: IdParams, response: { 200: ArtistRequestDetail } };

/** The signed-in artist's requests, and what the artist does with them. */
export const requestRoutes: RoutePlugin = async (app, { db }) => {
  app.addHook('onRequest', allow.artist);

  app.get(
    '/studio/today',
    { schema: { querystring: Pagination, response: { 200: ArtistToday } } },
    async ({ artist, query }) => readToday(db, artist, query),
  );

  app.get(
    '/studio/requests',
    { schema: { querystring: RequestListQuery, response: { 200: RequestList } } },
    async ({ artist, query }) => {
      const tabs = await readTabs(db, artist.id);
      const shown = await pageOfTab(db, artist.id, tabs, query);
      const requests = await readRequests(db, artist.id, isAnyOf(submissions.id, shown));
      return { items: requests.map(({ record }) => record), counts: countsOf(tabs) };
    },
  );

  app.get('/studio/requests/:id', { schema: DETAIL }, async ({ artist, params }) => {
    const listed = and(eq(submissions.id, params.id), isListed);
    if (!(await db.$count(submissions, listed))) throw new HttpError('NOT_FOUND');
    await refuseLost(db, whereRequest(artist.id, params.id));
    return requestDetail(db, artist.id, params.id);
  });

  app.post(
    '/studio/requests/:id/proposal',
    { schema: { ...DETAIL, body: ProposalBody } },
    async ({ artist, params, body }) => {
      await propose(db, artist, params.id, body);
      return requestDetail(db, artist.id, params.id);
    },
  );

  app.post(
    '/studio/requests/:id/ask',
    { schema: { ...DETAIL, body: AskBody } },
    async ({ artist, params, body }) => {
      await ask(db, artist, params.id, body);
      return requestDetail(db, artist.id, params.id);
    },
  );

  app.post(
    '/studio/requests/:id/deposit',
    { schema: { ...DETAIL, body: DepositBody } },
    async ({ artist, params, body }) => {
      await refuseLost(db, whereRequest(artist.id, params.id));
      await noteDeposit(db, artist, params.id, body.received);
      return requestDetail(db, artist.id, params.id);
    },
  );

  app.post(
    '/studio/requests/:id/decline',
    { schema: { params: IdParams, body: DeclineBody, response: NO_CONTENT } },
    async ({ artist, params, body: { from, ...answer } }) => {
      const left = await declineRequests(db, artist, [params.id], answer, from && { [params.id]: from });
      if (left.length) throw new HttpError('STATE_CHANGED');
    },
  );

  app.post(
    '/studio/requests/decline-many',
    { config: NOT_IDEMPOTENT, schema: { ...MANY, body: DeclineManyBody } },
    async ({ artist, body: { submissionIds, from, ...answer } }) => ({
      left: await declineRequests(db, artist, submissionIds, answer, from),
    }),
  );

  app.get(
    '/studio/colleagues',
    { schema: { querystring: ColleaguesQuery, response: { 200: ColleagueList } } },
    async ({ artist, query: { submissionId } }) => ({
      items: await (submissionId ? takersOf(db, artist, submissionId) : colleaguesOf(db, artist.userId)),
    }),
  );

  app.post(
    '/studio/requests/:id/pass',
    { schema: { params: IdParams, body: PassBody, response: NO_CONTENT } },
    async ({ artist, params, body }) => passToColleague(db, artist, params.id, body),
  );

  app.post('/studio/requests/:id/reopen', { schema: DETAIL }, async ({ artist, params }) => {
    await reopenRequest(db, artist, params.id);
    return requestDetail(db, artist.id, params.id);
  });

  app.delete(
    '/studio/requests/:id',
    {
      schema: { params: IdParams, querystring: RemoveRequestQuery, response: NO_CONTENT },
    },
    async ({ artist, params, query }) => removeRequest(db, artist, params.id, query.definitivo === true),
  );

  app.post(
    '/studio/requests/:id/restore',
    { schema: { params: IdParams, response: NO_CONTENT } },
    async ({ artist, params }) => restoreRequest(db, artist, params.id),
  );

  app.post(
    '/studio/requests/reopen-many',
    { config: NOT_IDEMPOTENT, schema: MANY },
    async ({ artist, body }) => ({
      left: await reopenRequests(db, artist, body.submissionIds),
    }),
  );

  app.post(
    '/studio/requests/remove-many',
    { config: NOT_IDEMPOTENT, schema: { ...MANY, body: RemoveManyBody } },
    async ({ artist, body: { submissionIds, definitivo = false } }) => ({
      left: await removeRequests(db, artist, submissionIds, definitivo),
    }),
  );

  app.post(
    '/studio/requests/restore-many',
    { config: NOT_IDEMPOTENT, schema: MANY },
    async ({ artist, body }) => ({
      left: await restoreRequests(db, artist, body.submissionIds),
    }),
  );

  app.post(
    '/studio/requests/:id/offers',
    { schema: { params: IdParams, body: GapOfferBody, response: { 200: GapOffer } } },
    async ({ artist, params, body }) => ({
      slot: { id: await offerDate(db, artist, params.id, body) },
    }),
  );

  app.delete(
    '/studio/requests/:id/offers/:offerId',
    { schema: { params: GapOfferParams, response: NO_CONTENT } },
    async ({ artist, params }) => takeDateBack(db, artist, params.id, params.offerId),
  );
};
