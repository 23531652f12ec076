// Worker thread that renders pages, so that rendering never delays API requests.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { workerData } from 'piscina';
import { pageMaker, type Page, type PageSource } from './page.ts';

export interface PageRequest {
  readonly path: string;
  /** Origin of the API for this page. Never taken from the visitor's request. */
  readonly apiOrigin: string;
}

/** The server bundle, built from `src/server.ts`. */
interface PageServer {
  /** Renders one page of the app. Returns null if no route matches. */
  reqHandler(request: Request, context: { apiOrigin: string }): Promise<Response | null>;
}

const source = workerData as PageSource;
// The app reads this global while it loads, as it does in a browser.
Object.assign(globalThis, { VELLORA_SITE: source.site });
const server: PageServer = await import(pathToFileURL(join(source.buildFolder, 'server', 'server.mjs')).href);
const makePage = pageMaker(source);

export default async function renderPage({ path, apiOrigin }: PageRequest): Promise<Page | null> {
  const answer = await server.reqHandler(new Request(new URL(path, 'http://localhost')), { apiOrigin });
  return answer && makePage(await answer.text(), answer);
}
