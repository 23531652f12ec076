import { UrlAnswer } from '../../../contract/shared.ts';
import { allow, inTab } from '../../auth/access.ts';
import { oneTimeUrl } from '../../auth/one-time-urls.ts';
import { NOT_IDEMPOTENT, type RoutePlugin } from '../../base/services.ts';
import { publicImageUrl } from '../../media/images.ts';
import { exportAccount } from './export.ts';

/** Exports all data about the signed-in user as a file. */
export const exportRoutes: RoutePlugin = async (app, services) => {
  app.get('/me/export', { onRequest: [inTab, allow.user] }, async ({ user }, reply) => {
    reply.type('application/json').header('content-disposition', 'attachment; filename="vellora-dati.json"');
    return withAddresses(await exportAccount(services.db, user), services.settings.webOrigin);
  });

  // The phone app can't save files, so it opens this one-time link in the browser.
  app.post(
    '/me/export/link',
    { config: NOT_IDEMPOTENT, onRequest: allow.user, schema: { response: { 200: UrlAnswer } } },
    async ({ user }) => ({ url: await oneTimeUrl(services, user, '/me/export') }),
  );
};

/** Returns indented JSON, in which image paths are full URLs, so that they work outside the site. */
function withAddresses(record: object, webOrigin: string): string {
  const isPath = (value: unknown): value is string =>
    typeof value === 'string' && /^\/(media|img)\/[\w/-]+\.webp$/.test(value);
  const write = (_key: string, value: unknown) =>
    isPath(value) ? new URL(publicImageUrl(value), webOrigin).href : value;
  return JSON.stringify(record, write, 2);
}
