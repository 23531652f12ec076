import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto';

/** A code is only valid together with a secret, whose hash is part of the kind. */
export type TokenKind = 'access' | 'refresh' | `code for ${string}`;

export interface SessionToken {
  readonly sessionId: string;
  /** Expiry time of an access token. In the other kinds, the session's generation. */
  readonly stamp: number;
}

export function writeToken(secret: string, kind: TokenKind, sessionId: string, stamp: number): string {
  return `${sessionId}.${stamp}.${signature(secret, kind, sessionId, stamp).toString('base64url')}`;
}

/** Returns null if this server didn't sign the token as one of that kind. */
export function readToken(secret: string, kind: TokenKind, token: string): SessionToken | null {
  const [sessionId, stampText, signed, ...more] = token.split('.');
  const stamp = Number(stampText);
  if (!signed || more.length || !Number.isSafeInteger(stamp)) return null;
  const expected = signature(secret, kind, sessionId, stamp);
  return timingSafeEquals(Buffer.from(signed, 'base64url'), expected) ? { sessionId, stamp } : null;
}

/** Compares in constant time, to prevent timing attacks. */
export function timingSafeEquals(given: Buffer, expected: Buffer): boolean {
  return given.length === expected.length && timingSafeEqual(given, expected);
}

function signature(secret: string, kind: TokenKind, sessionId: string, stamp: number): Buffer {
  return createHmac('sha256', secret).update(`${kind}.${sessionId}.${stamp}`).digest();
}

/** Creates the secret of a one-time link. Only its hash is stored. */
export function linkToken(): { token: string; hash: string } {
  const token = randomBytes(32).toString('base64url');
  return { token, hash: linkHash(token) };
}

export function linkHash(token: string): string {
  return createHash('sha256').update(token).digest('hex');
}
