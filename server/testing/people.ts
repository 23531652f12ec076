import type { FastifyInstance, InjectOptions } from 'fastify';
import type { AuthResponse, User } from '../../contract/auth.ts';

/** A browser that stores cookies until they expire, and sends them with each request. */
export class Browser {
  readonly cookies = new Map<string, string>();
  readonly #app: FastifyInstance;
  readonly #headers: InjectOptions['headers'];

  constructor(app: FastifyInstance, headers: InjectOptions['headers'] = {}) {
    this.#app = app;
    this.#headers = headers;
  }

  async call(method: InjectOptions['method'], path: string, payload?: InjectOptions['payload']) {
    const cookies = Object.fromEntries(this.cookies);
    const headers = this.#headers;
    const answer = await this.#app.inject({ method, url: `/api${path}`, payload, cookies, headers });
    for (const { name, value, maxAge, expires } of answer.cookies) {
      if (maxAge === 0 || (expires && expires.getTime() <= Date.now())) this.cookies.delete(name);
      else this.cookies.set(name, value);
    }
    return answer;
  }

  get = (path: string) => this.call('GET', path);
  post = (path: string, payload: object = {}) => this.call('POST', path, payload);
}

export const PASSWORD = 'una password lunga';

let count = 0;

/** Signs up a user in a browser of their own. */
export async function signUp(
  app: FastifyInstance,
  person: {
    name?: string;
    email?: string;
    intent?: 'ARTIST' | 'CLIENT';
    studioName?: string;
    city?: string;
  } = {},
): Promise<{ browser: Browser; user: User }> {
  const browser = new Browser(app);
  const answer = await browser.post('/auth/register', {
    name: 'Anna Neri',
    email: `anna${++count}@example.org`,
    password: PASSWORD,
    intent: 'CLIENT',
    native: false,
    ...person,
  });
  return { browser, user: answer.json<AuthResponse>().user };
}
