import { UrlAnswer } from '../../../contract/shared.ts';
import { allow } from '../../auth/access.ts';
import { addressWithKey } from '../../auth/address-keys.ts';
import { EACH_TIME, type Family } from '../../base/services.ts';
import { pictureUrl } from '../../media/pictures.ts';
import { exportAccount } from './export.ts';

/** Exports all data about the signed-in user as a file. */
export const exportRoutes: Family = async (app, services) => {
  app.get('/me/export', { onRequest: allow.userInTab }, async ({ user }, reply) => {
    reply.header('content-disposition', 'attachment; filename="vellora-dati.json"');
    return withAddresses(await exportAccount(services.db, user), services.settings.webOrigin);
  });

  // The phone app can't save files, so it opens this one-time link in the browser.
  app.post(
    '/me/export/link',
    { config: EACH_TIME, onRequest: allow.user, schema: { response: { 200: UrlAnswer } } },
    async ({ user }) => ({ url: await addressWithKey(services, user, '/me/export') }),
  );
};

/** Turns image paths into full URLs, so that they work outside the site. */
function withAddresses(record: object, webOrigin: string): unknown {
  const isPath = (value: unknown) =>
    typeof value === 'string' && /^\/(media|img)\/[\w/-]+\.webp$/.test(value);
  return JSON.parse(JSON.stringify(record), (_key, value) =>
    isPath(value) ? new URL(pictureUrl(value), webOrigin).href : value,
  );
}
