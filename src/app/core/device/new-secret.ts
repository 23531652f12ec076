export interface Secret {
  readonly secret: string;
  readonly hash: string;
}

/** Creates a random secret, and the hash with which the server can verify it later. */
export async function newSecret(): Promise<Secret> {
  const secret = hex(crypto.getRandomValues(new Uint8Array(32)));
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(secret));
  return { secret, hash: hex(new Uint8Array(digest)) };
}

const hex = (bytes: Uint8Array) => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
