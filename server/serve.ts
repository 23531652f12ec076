import { buildApp, FAMILIES } from './app.ts';
import { connect, type Database } from './database/connect.ts';
import { fillWithSamples, type SampleAccess, willHoldSamples } from './database/sample/fill.ts';
import { hasPictures } from './media/pictures.ts';
import { newestBuild, servePages } from './pages.ts';
import type { Family } from './services.ts';
import { whatIsMissing, type Settings } from './settings.ts';
import { describeSite } from './site.ts';
import { serveTestApp } from './test-app.ts';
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
  const connection = await connect(settings);
  const app = await buildApp({
    settings,
    db: connection.db,
    families: [...FAMILIES, ...moreFamilies],
  });
  const site = describeSite(settings, await willHoldSamples(connection, settings));
  await servePages(app, { buildFolder: newestBuild(), site });
  serveTestApp(app, settings.apkFile);

  for (const sentence of whatIsMissing(settings)) app.log.warn(sentence);
  if (!(await hasPictures(connection.db, settings.dataDir))) {
    app.log.error(
      `The pictures aren't in ${settings.dataDir}: is DATA_DIR the folder that this database had before?`,
    );
  }
  await app.listen({ port: settings.port, host: settings.host });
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
