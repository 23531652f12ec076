import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto';

/**
 * An access token carries the moment it runs out, the others the generation of their session. A code is good only beside
 * the secret with that hash.
 */
export type TokenKind = 'access' | 'refresh' | `code for ${string}`;

export interface SessionToken {
  readonly sessionId: string;
  readonly stamp: number;
}

/** "<session id>.<moment or generation>.<signature>" */
export function writeToken(secret: string, kind: TokenKind, sessionId: string, stamp: number): string {
  return `${sessionId}.${stamp}.${signature(secret, kind, sessionId, stamp).toString('base64url')}`;
}

/** What the token says, or null when this server did not write it as a token of that kind. */
export function readToken(secret: string, kind: TokenKind, token: string): SessionToken | null {
  const [sessionId, stampText, signed, ...more] = token.split('.');
  const stamp = Number(stampText);
  if (!signed || more.length || !Number.isSafeInteger(stamp)) return null;
  const expected = signature(secret, kind, sessionId, stamp);
  return isSameSecret(Buffer.from(signed, 'base64url'), expected) ? { sessionId, stamp } : null;
}

/** Takes as long for a near miss as for any other: nobody can feel their way. */
export function isSameSecret(given: Buffer, expected: Buffer): boolean {
  return given.length === expected.length && timingSafeEqual(given, expected);
}

function signature(secret: string, kind: TokenKind, sessionId: string, stamp: number): Buffer {
  return createHmac('sha256', secret).update(`${kind}.${sessionId}.${stamp}`).digest();
}

/** The secret of a one-time link. Only its hash is stored. */
export function linkToken(): { token: string; hash: string } {
  const token = randomBytes(32).toString('base64url');
  return { token, hash: linkHash(token) };
}

export function linkHash(token: string): string {
  return createHash('sha256').update(token).digest('hex');
}
