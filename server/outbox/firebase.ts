import { SignJWT } from 'jose';
import { DAY, MINUTE, SECOND } from '../base/clock.ts';
import type { FirebaseAccount } from '../base/settings.ts';
import { PhoneGone, PushRefused, type SendToPhone } from './push.ts';

const REQUEST_TIMEOUT = 10 * SECOND;

/** Sends push notifications to Android phones through Firebase's HTTP v1 API. */
export function firebasePush(account: FirebaseAccount, origin = 'https://fcm.googleapis.com'): SendToPhone {
  const access = accessOf(account);
  const address = `${origin}/v1/projects/${account.projectId}/messages:send`;
  return async (token, { id, title, text, data }) => {
    const message = {
      token,
      notification: { title, body: text },
      data,
      android: { priority: 'HIGH', ttl: `${DAY / SECOND}s`, notification: { tag: id } },
    };
    const answer = await fetch(address, {
      method: 'POST',
      headers: { authorization: `Bearer ${await access()}`, 'content-type': 'application/json' },
      body: JSON.stringify({ message }),
      signal: AbortSignal.timeout(REQUEST_TIMEOUT),
    });
    if (answer.ok) return void (await answer.body?.cancel());
    const reason = `Firebase answers ${answer.status}: ${await answer.text()}`;
    if (answer.status === 404 && reason.includes('UNREGISTERED')) throw new PhoneGone(reason);
    throw answer.status === 400 ? new PushRefused(reason) : new Error(reason);
  };
}

/** Returns a function that returns the account's access token, and renews it shortly before it expires. */
function accessOf({ clientEmail, privateKey, tokenUri }: FirebaseAccount): () => Promise<string> {
  let current: Promise<string> | undefined;
  let endsAt = 0;

  async function fetchToken(): Promise<string> {
    const assertion = await new SignJWT({ scope: 'https://www.googleapis.com/auth/firebase.messaging' })
      .setProtectedHeader({ alg: 'RS256', typ: 'JWT' })
      .setIssuer(clientEmail)
      .setAudience(tokenUri)
      .setIssuedAt()
      .setExpirationTime('1h')
      .sign(privateKey);
    const answer = await fetch(tokenUri, {
      method: 'POST',
      body: new URLSearchParams({ grant_type: 'urn:ietf:params:oauth:grant-type:jwt-bearer', assertion }),
      signal: AbortSignal.timeout(REQUEST_TIMEOUT),
    });
    if (!answer.ok)
      throw new Error(`Google returned ${answer.status} instead of an access token: ${await answer.text()}`);
    const { access_token, expires_in } = (await answer.json()) as {
      access_token: string;
      expires_in: number;
    };
    endsAt = Date.now() + expires_in * SECOND - MINUTE;
    return access_token;
  }

  return () => {
    if (current && Date.now() < endsAt) return current;
    // Concurrent callers wait for the same response.
    endsAt = Date.now() + REQUEST_TIMEOUT;
    current = fetchToken();
    current.catch(() => (endsAt = 0));
    return current;
  };
}
