import { once } from 'node:events';
import { createServer } from 'node:net';
import { setFlagsFromString } from 'node:v8';
import { buildApp } from './app.ts';
import { serveSitemap } from './areas/directory/sitemap.ts';
import { whatIsMissing, type Settings } from './base/settings.ts';
import { connect, type Database } from './database/connect.ts';
import { startWorkers } from './jobs/workers.ts';
import { hasImages } from './media/images.ts';
import { serveAndroidPackage } from './rendering/android-package.ts';
import { newestBuild, servePages } from './rendering/pages.ts';
import { describeSite } from './rendering/site.ts';
import { fillWithSamples, type SampleAccess, willHoldSamples } from './sample/fill.ts';

export interface RunningServer {
  readonly url: string;
  /** Sign-in details of the sample users. Null unless this start has created them. */
  readonly samples: SampleAccess | null;
  readonly db: Database;
  /** Finishes the requests in flight, then stops. */
  close(): Promise<void>;
}

/** Starts the whole product on one port: the API, the pages and the background jobs. */
export async function serve(settings: Settings): Promise<RunningServer> {
  const tellPort = (error: Error & { code?: string }) => {
    const { host, port } = settings;
    const isTaken = error.code === 'EADDRINUSE' || error.code === 'EACCES';
    throw new Error(
      isTaken
        ? `Port ${port} can't be used: stop the program that uses it, or set another PORT. (${error})`
        : `This machine has no address ${host}: set another HOST, or none. (${error})`,
    );
  };
  // Stop V8 from freeing unused WebAssembly code. If several threads use WebAssembly, as the embedded database
  // and the page renderer do, V8 can free the same code twice, which crashes the process:
  // https://github.com/nodejs/node/issues/64500
  setFlagsFromString('--no-wasm-code-gc');
  // Opening the database migrates it, after which the previous version can no longer use it. So check
  // everything else first.
  await tryPort(settings).catch(tellPort);
  const buildFolder = newestBuild();
  const connection = await connect(settings);
  const app = await buildApp({ settings, db: connection.db });
  const site = describeSite(settings, await willHoldSamples(connection, settings));
  await servePages(app, { buildFolder, site });
  serveAndroidPackage(app, settings.apkFile);
  serveSitemap(app, connection.db, site);

  for (const sentence of whatIsMissing(settings)) app.log.warn(sentence);
  if (!(await hasImages(connection.db, settings.dataDir))) {
    app.log.error(
      `The photos of this database aren't in ${settings.dataDir}: is DATA_DIR the folder that it used before?`,
    );
  }
  await app.listen({ port: settings.port, host: settings.host }).catch(tellPort);
  const address = app.server.address();
  const port = typeof address === 'object' && address ? address.port : settings.port;
  // Wait until the server is listening, because the sample users' password is shown only once.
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

/** Checks that the port is free by opening and closing it. Connections made in between are dropped. */
async function tryPort({ port, host }: Settings): Promise<void> {
  const trial = createServer((caller) => caller.destroy()).listen({ port, host });
  await once(trial, 'listening');
  trial.close();
  await once(trial, 'close');
}
