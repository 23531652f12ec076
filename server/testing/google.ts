import { createHash, generateKeyPairSync, randomUUID, sign } from 'node:crypto';
import fastify from 'fastify';
import type { GoogleEvent } from '../areas/artist-calendar/google-calendar.ts';

export interface GoogleUser {
  readonly sub: string;
  readonly email: string;
  readonly email_verified: boolean;
  /** Domain of the organisation, for a Google Workspace account. */
  readonly hd?: string;
  readonly name?: string;
}

interface Grant {
  readonly redirectUri: string;
  readonly challenge: string | undefined;
  readonly scope: string;
  /** Whether the response contains a refresh token. */
  readonly offline: boolean;
  readonly claims: Record<string, unknown>;
}

type Texts = Record<string, string>;

const KEY_ID = 'signing-key';
const ACCESS = 'opens everything for a while';
export const GOOGLE_CLIENT = { clientId: 'vellora-test', clientSecret: 'a secret between the two' };

/**
 * Starts a fake Google server. It performs the same steps and checks as the real one, but nobody has to type
 * anything: `user` is signed in, and the sign-in is refused if `user` is null.
 */
export async function startGoogle() {
  const { privateKey, publicKey } = generateKeyPairSync('rsa', { modulusLength: 2048 });
  const grants = new Map<string, Grant>();
  const google = {
    issuer: '',
    user: null as GoogleUser | null,
    /** The events in the user's calendar, by their ids. */
    events: new Map<string, GoogleEvent>(),
    /** Whether every page of events is followed by another one. */
    endless: false,
    close: () => app.close(),
  };
  const lasting = randomUUID();

  const app = fastify();
  app.addContentTypeParser(
    'application/x-www-form-urlencoded',
    { parseAs: 'string' },
    (_request, body, done) => done(null, Object.fromEntries(new URLSearchParams(String(body)))),
  );

  app.get('/.well-known/openid-configuration', () => ({
    issuer: google.issuer,
    authorization_endpoint: `${google.issuer}/authorize`,
    token_endpoint: `${google.issuer}/token`,
    jwks_uri: `${google.issuer}/keys`,
    response_types_supported: ['code'],
    subject_types_supported: ['public'],
    id_token_signing_alg_values_supported: ['RS256'],
    code_challenge_methods_supported: ['S256'],
  }));

  app.get('/keys', () => ({
    keys: [{ ...publicKey.export({ format: 'jwk' }), kid: KEY_ID, use: 'sig', alg: 'RS256' }],
  }));

  app.get<{ Querystring: Texts }>('/authorize', ({ query }, reply) => {
    const back = new URL(query.redirect_uri);
    back.searchParams.set('state', query.state);
    if (!google.user) {
      back.searchParams.set('error', 'access_denied');
      return reply.redirect(back.href);
    }
    const code = randomUUID();
    const claims = { ...google.user, nonce: query.nonce, aud: query.client_id };
    grants.set(code, {
      redirectUri: query.redirect_uri,
      challenge: query.code_challenge,
      scope: query.scope,
      offline: query.access_type === 'offline',
      claims,
    });
    back.searchParams.set('code', code);
    return reply.redirect(back.href);
  });

  app.post<{ Body: Texts }>('/token', ({ body }, reply) => {
    const isClient =
      body.client_id === GOOGLE_CLIENT.clientId && body.client_secret === GOOGLE_CLIENT.clientSecret;
    const token = { access_token: ACCESS, token_type: 'Bearer', expires_in: 300 };
    if (body.grant_type === 'refresh_token') {
      const isGood = isClient && google.user && body.refresh_token === lasting;
      return isGood ? reply.send(token) : reply.code(400).send({ error: 'invalid_grant' });
    }
    const grant = grants.get(body.code);
    grants.delete(body.code);
    const challenge =
      body.code_verifier && createHash('sha256').update(body.code_verifier).digest('base64url');
    const isGood = isClient && grant?.redirectUri === body.redirect_uri && grant.challenge === challenge;
    if (!isGood) return reply.code(400).send({ error: 'invalid_grant' });
    const now = Math.floor(Date.now() / 1000);
    const idToken = jwt({ ...grant.claims, iss: google.issuer, iat: now, exp: now + 300 });
    return reply.send({
      ...token,
      scope: grant.scope,
      id_token: idToken,
      ...(grant.offline && { refresh_token: lasting }),
    });
  });

  const calendar = '/calendar/v3/calendars/primary/events';
  app.addHook('onRequest', async ({ url, headers }, reply) => {
    if (url.startsWith(calendar) && headers.authorization !== `Bearer ${ACCESS}`) {
      await reply.code(401).send();
    }
  });
  app.get<{ Querystring: Texts }>(calendar, ({ query }, reply) => {
    const at = ({ date, dateTime }: GoogleEvent['start']) => {
      const time = Date.parse(dateTime ?? date ?? '');
      return Number.isNaN(time) ? '9998' : new Date(time).toISOString().replace(/^\+.*/, '9998');
    };
    const { timeMin, timeMax = '9999', privateExtendedProperty: mark } = query;
    const items = [...google.events.values()].filter(
      ({ start, end, extendedProperties }) =>
        at(start) < timeMax &&
        (at(end) > timeMin || at(start) > timeMin) &&
        (!mark || Object.entries(extendedProperties?.private ?? {}).some((each) => each.join('=') === mark)),
    );
    // Return pages of two events, as if there were thousands.
    const from = Number(query.pageToken ?? 0);
    const more = google.endless || from + 2 < items.length;
    return reply.send({
      items: items.slice(from, from + 2),
      ...(more && { nextPageToken: String(from + 2) }),
    });
  });
  app.post<{ Body: GoogleEvent }>(calendar, ({ body }, reply) => {
    if (google.events.has(body.id)) return reply.code(409).send();
    google.events.set(body.id, body);
    return reply.send(body);
  });
  app.put<{ Params: Texts; Body: GoogleEvent }>(`${calendar}/:id`, ({ params, body }, reply) => {
    if (!google.events.has(params.id)) return reply.code(404).send();
    google.events.set(params.id, body);
    return reply.send(body);
  });
  app.delete<{ Params: Texts }>(`${calendar}/:id`, ({ params }, reply) =>
    reply.code(google.events.delete(params.id) ? 204 : 410).send(),
  );

  function jwt(claims: Record<string, unknown>): string {
    const parts = [{ alg: 'RS256', kid: KEY_ID }, claims];
    const text = parts.map((part) => Buffer.from(JSON.stringify(part)).toString('base64url')).join('.');
    return `${text}.${sign('sha256', Buffer.from(text), privateKey).toString('base64url')}`;
  }

  google.issuer = await app.listen({ port: 0, host: '127.0.0.1' });
  return google;
}
