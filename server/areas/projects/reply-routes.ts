import { and, eq } from 'drizzle-orm';
import {
  AcceptBody,
  AcceptResult,
  AnswerBody,
  ProjectArtistParams,
  ProjectDetail,
  Reply,
} from '../../../contract/projects.ts';
import { TokenParams } from '../../../contract/shared.ts';
import { allow } from '../../auth/access.ts';
import type { Caller } from '../../auth/sessions.ts';
import { NO_CONTENT, type RoutePlugin } from '../../base/services.ts';
import { submissions } from '../../database/schema/projects.ts';
import { acceptImages } from '../../media/images.ts';
import { denyDeposit } from '../../submissions/appointments/received-deposits.ts';
import { leftDeposits } from '../../submissions/deposits.ts';
import { whereReply } from '../../submissions/locked-submission.ts';
import { openProject } from '../../submissions/project-access.ts';
import { chooseDate, requestChange, withdraw } from '../../submissions/proposals/client-responses.ts';
import { answerQuestion } from '../../submissions/proposals/questions.ts';
import { readReply, repliesOf } from '../../submissions/views/replies.ts';
import { projectRecord } from './records.ts';

const REPLY = { params: ProjectArtistParams, response: { 200: Reply } };

/** Artists' replies to a project, and the client's reactions to them. */
export const replyRoutes: RoutePlugin = async (app, { db }) => {
  app.addHook('onRequest', allow.anyone);

  /** Condition for the request with this project token and artist slug. */
  async function named({ params, caller }: { params: ProjectArtistParams; caller: Caller | null }) {
    const project = await openProject(db, params.token, caller);
    return whereReply(project.id, params.artist);
  }

  app.get(
    '/me/projects/:token',
    { schema: { params: TokenParams, response: { 200: ProjectDetail } } },
    async ({ params, caller }) => {
      const project = await openProject(db, params.token, caller);
      const replies = await repliesOf(db, [project.id]);
      // Replies name their own deposits. Requests that were passed on have no reply.
      const passedOn = and(eq(submissions.projectId, project.id), eq(submissions.state, 'PASSED'));
      return {
        project: await projectRecord(db, project, caller),
        replies: replies.get(project.id) ?? [],
        leftDeposits: await leftDeposits(db, passedOn),
      };
    },
  );

  app.post(
    '/me/projects/:token/artists/:artist/answer',
    { schema: { ...REPLY, body: AnswerBody } },
    async (request) => {
      const { text, attachmentUrls = [] } = request.body;
      const where = await named(request);
      const attachments = await acceptImages(db, attachmentUrls);
      return readReply(db, await answerQuestion(db, where, { text, attachments }));
    },
  );

  app.post(
    '/me/projects/:token/artists/:artist/accept',
    { schema: { ...REPLY, body: AcceptBody, response: { 200: AcceptResult } } },
    async (request) => {
      const { slotId, city } = request.body;
      const id = await chooseDate(db, await named(request), slotId, city);
      const reply = await readReply(db, id);
      const deposit = reply.appointment?.deposit ?? null;
      // The app opens the payment page automatically, so leave out its link if the client may have paid
      // already.
      return {
        reply,
        appointment: { deposit: deposit && reply.held ? { ...deposit, paymentLink: null } : deposit },
      };
    },
  );

  app.post('/me/projects/:token/artists/:artist/change-request', { schema: REPLY }, async (request) =>
    readReply(db, await requestChange(db, await named(request))),
  );

  app.post('/me/projects/:token/artists/:artist/withdraw', { schema: REPLY }, async (request) =>
    readReply(db, await withdraw(db, await named(request))),
  );

  app.post(
    '/me/projects/:token/artists/:artist/never-paid',
    { schema: { params: ProjectArtistParams, response: NO_CONTENT } },
    async (request) => denyDeposit(db, await named(request)),
  );
};
