// Runs in threads of its own, so that the one that answers calls never waits for a page.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { workerData } from 'piscina';
import { pageMaker, type Page, type PageSource } from './page.ts';

export interface PageRequest {
  readonly path: string;
  /** Where the page finds the API, whatever host a visitor's request names. */
  readonly apiOrigin: string;
}

/** What the build makes of `src/server.ts`. */
interface PageServer {
  /** Draws one page of the app; null where no route matches. */
  reqHandler(request: Request, context: { apiOrigin: string }): Promise<Response | null>;
}

const source = workerData as PageSource;
// The app reads it while it is being loaded, as it does in a browser.
Object.assign(globalThis, { VELLORA_SITE: source.site });
const server: PageServer = await import(pathToFileURL(join(source.buildFolder, 'server', 'server.mjs')).href);
const makePage = pageMaker(source);

export default async function drawPage({ path, apiOrigin }: PageRequest): Promise<Page | null> {
  const answer = await server.reqHandler(new Request(new URL(path, 'http://localhost')), { apiOrigin });
  return answer && makePage(await answer.text(), answer);
}
