import { ProjectArtistParams } from '../../../contract/projects.ts';
import { IdParams } from '../../../contract/shared.ts';
import { Thread, ThreadItem, ThreadMessageBody, ThreadQuery } from '../../../contract/threads.ts';
import { allow } from '../../auth/access.ts';
import type { RoutePlugin } from '../../base/services.ts';
import { acceptImages } from '../../media/images.ts';
import { whereReply, whereRequest } from '../../submissions/locked-submission.ts';
import { openProject } from '../../submissions/project-access.ts';
import { postMessage, readClientThread, readThread } from './threads.ts';

const READ = { querystring: ThreadQuery, response: { 200: Thread } };
const WRITE = { body: ThreadMessageBody, response: { 200: ThreadItem } };

/** The conversation about a project, for the client and for the artist. */
export const threadRoutes: RoutePlugin = async (app, { db }) => {
  async function messageFrom({ text, clientMessageId, attachmentUrls = [] }: ThreadMessageBody) {
    return { text, clientMessageId, attachments: await acceptImages(db, attachmentUrls) };
  }

  app.get(
    '/me/projects/:token/artists/:artist/thread',
    { onRequest: allow.anyone, schema: { params: ProjectArtistParams, ...READ } },
    async ({ params, query, caller }) => {
      const project = await openProject(db, params.token, caller);
      return readClientThread(db, project, params.artist, query);
    },
  );

  app.post(
    '/me/projects/:token/artists/:artist/thread/messages',
    { onRequest: allow.anyone, schema: { params: ProjectArtistParams, ...WRITE } },
    async ({ params, body, caller }) => {
      const project = await openProject(db, params.token, caller);
      return postMessage(db, whereReply(project.id, params.artist), 'CLIENT', await messageFrom(body));
    },
  );

  app.get(
    '/studio/requests/:id/thread',
    { onRequest: allow.artist, schema: { params: IdParams, ...READ } },
    async ({ params, query, artist }) => readThread(db, whereRequest(artist.id, params.id), 'ARTIST', query),
  );

  app.post(
    '/studio/requests/:id/thread/messages',
    { onRequest: allow.artist, schema: { params: IdParams, ...WRITE } },
    async ({ params, body, artist }) =>
      postMessage(db, whereRequest(artist.id, params.id), 'ARTIST', await messageFrom(body)),
  );
};
