import { once } from 'node:events';
import { createServer } from 'node:net';
import { serveAndroidPackage } from './android-package.ts';
import { buildApp, FAMILIES } from './app.ts';
import { serveSitemap } from './areas/directory/sitemap.ts';
import type { Family } from './base/services.ts';
import { whatIsMissing, type Settings } from './base/settings.ts';
import { connect, type Database } from './database/connect.ts';
import { hasPictures } from './media/pictures.ts';
import { newestBuild, servePages } from './pages.ts';
import { fillWithSamples, type SampleAccess, willHoldSamples } from './sample/fill.ts';
import { describeSite } from './site.ts';
import { startWorkers } from './workers.ts';

export interface RunningServer {
  readonly url: string;
  /** How to sign in as one of the invented people, when this start has just made them. */
  readonly samples: SampleAccess | null;
  readonly db: Database;
  /** Answers what is under way, then stops. */
  close(): Promise<void>;
}

/** The whole product on one port: the API, the pages and the work behind them. */
export async function serve(
  settings: Settings,
  { moreFamilies = [] }: { moreFamilies?: Family[] } = {},
): Promise<RunningServer> {
  const tellPort = (error: Error & { code?: string }) => {
    const { host, port } = settings;
    const isTaken = error.code === 'EADDRINUSE' || error.code === 'EACCES';
    throw new Error(
      isTaken
        ? `Port ${port} can't be used: stop what runs there, or set another PORT. (${error})`
        : `This machine has no address ${host}: set another HOST, or none. (${error})`,
    );
  };
  // Opening the database brings it up to date, and the version before refuses it from then on: what else is missing
  // shows first.
  await tryPort(settings).catch(tellPort);
  const buildFolder = newestBuild();
  const connection = await connect(settings);
  const app = await buildApp({
    settings,
    db: connection.db,
    families: [...FAMILIES, ...moreFamilies],
  });
  const site = describeSite(settings, await willHoldSamples(connection, settings));
  await servePages(app, { buildFolder, site });
  serveAndroidPackage(app, settings.apkFile);
  serveSitemap(app, connection.db, site.webOrigin);

  for (const sentence of whatIsMissing(settings)) app.log.warn(sentence);
  if (!(await hasPictures(connection.db, settings.dataDir))) {
    app.log.error(
      `The pictures aren't in ${settings.dataDir}: is DATA_DIR the folder that this database had before?`,
    );
  }
  await app.listen({ port: settings.port, host: settings.host }).catch(tellPort);
  const address = app.server.address();
  const port = typeof address === 'object' && address ? address.port : settings.port;
  // Only once the port is ours: their password is told a single time, by a server that runs.
  const samples = await fillWithSamples(connection, settings);
  const workers = startWorkers(connection, settings, app.log);

  return {
    url: `http://localhost:${port}`,
    samples,
    db: connection.db,
    async close() {
      await app.close();
      await workers.stop();
      await connection.close();
    },
  };
}

/** Takes the port and gives it back at once, without a word to whoever calls meanwhile. */
async function tryPort({ port, host }: Settings): Promise<void> {
  const trial = createServer((caller) => caller.destroy()).listen({ port, host });
  await once(trial, 'listening');
  trial.close();
  await once(trial, 'close');
}
