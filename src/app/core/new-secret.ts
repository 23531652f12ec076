export interface Secret {
  readonly secret: string;
  readonly hash: string;
}

/** A text that nobody can guess, and the hash by which the server knows it again. */
export async function newSecret(): Promise<Secret> {
  const secret = hex(crypto.getRandomValues(new Uint8Array(32)));
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(secret));
  return { secret, hash: hex(new Uint8Array(digest)) };
}

const hex = (bytes: Uint8Array) => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
