import { once } from 'node:events';
import { connect, type ClientHttp2Session } from 'node:http2';
import { addAbortSignal } from 'node:stream';
import { text as read } from 'node:stream/consumers';
import { SignJWT } from 'jose';
import { DAY, MINUTE, SECOND } from '../base/clock.ts';
import type { AppleSettings } from '../base/settings.ts';
import { PhoneGone, PushRefused, type SendToPhone } from './push.ts';

/** Bundle id of the iOS app, as in the Xcode project. */
const TOPIC = 'app.vellora';
const REQUEST_TIMEOUT = 10 * SECOND;

/** A signature is valid for an hour, and Apple doesn't accept a new one within 20 minutes. */
const SIGNATURE_LIFE = 40 * MINUTE;

/** Sends push notifications to iPhones. One connection serves all of them, as Apple asks. */
export function applePush({ privateKey, keyId, teamId, origin }: AppleSettings): SendToPhone {
  let connection: ClientHttp2Session | undefined;
  let signature = '';
  let signedAt = -Infinity;

  function connected(): ClientHttp2Session {
    if (connection && !connection.closed && !connection.destroyed) return connection;
    const session = connect(origin);
    // Pending requests report the error. The listener only prevents the event from ending the process.
    session.on('error', () => undefined);
    session.setTimeout(10 * MINUTE, () => session.close());
    session.unref();
    return (connection = session);
  }

  async function sign(): Promise<string> {
    if (Date.now() - signedAt >= SIGNATURE_LIFE) {
      const unsigned = new SignJWT().setProtectedHeader({ alg: 'ES256', kid: keyId });
      signature = await unsigned.setIssuer(teamId).setIssuedAt().sign(privateKey);
      signedAt = Date.now();
    }
    return signature;
  }

  return async (token, { id, title, text, data }) => {
    const authorization = `bearer ${await sign()}`;
    const session = connected();
    const stream = session.request({
      ':method': 'POST',
      ':path': `/3/device/${encodeURIComponent(token)}`,
      authorization,
      'content-type': 'application/json',
      'apns-topic': TOPIC,
      'apns-push-type': 'alert',
      'apns-expiration': Math.floor((Date.now() + DAY) / SECOND),
      'apns-collapse-id': id,
    });
    const signal = AbortSignal.timeout(REQUEST_TIMEOUT);
    addAbortSignal(signal, stream);
    stream.end(JSON.stringify({ aps: { alert: { title, body: text }, sound: 'default' }, ...data }));
    const [headers] = await once(stream, 'response', { signal }).catch((error) => {
      // The connection may be dead: drop it, so that the next attempt opens a new one.
      session.destroy();
      throw error;
    });
    const status = Number(headers[':status']);
    const reason = `Apple answers ${status}: ${await read(stream)}`;
    if (status === 200) return;
    if (status === 410) throw new PhoneGone(reason);
    throw status === 400 || status === 413 ? new PushRefused(reason) : new Error(reason);
  };
}
