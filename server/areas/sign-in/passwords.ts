import { randomBytes, scrypt, timingSafeEqual, type ScryptOptions } from 'node:crypto';
import { promisify } from 'node:util';
import { fairQueue } from '../../base/fair-queue.ts';

const deriveNow = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt);

/** Limits concurrent hashing: guessing thousands of passwords mustn't block the threads that images and files need. */
const inTurn = fairQueue(2);
const derive = (...work: Parameters<typeof deriveNow>) => inTurn(() => deriveNow(...work));

/** About 16 MB and a tenth of a second per hash. */
const COST = { N: 2 ** 14, r: 8, p: 5 } as const;
const KEY_BYTES = 32;

/** Format: "scrypt$<N>$<r>$<p>$<salt>$<key>". The cost is stored with each hash, so it can be raised later. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  return writeHash(salt, await derive(typed(password), salt, KEY_BYTES, COST));
}

const writeHash = (salt: Buffer, key: Buffer) =>
  ['scrypt', COST.N, COST.r, COST.p, salt.toString('base64url'), key.toString('base64url')].join('$');

/** Matches no password. Used when there is no account, so that the comparison takes as long. */
const NOBODYS_HASH = writeHash(Buffer.alloc(16), Buffer.alloc(KEY_BYTES));

/**
 * Whether the password matches the hash. Without a hash, returns false after the same amount of work, so that the
 * response time doesn't reveal whether an account exists.
 */
export async function isPassword(password: string, hash: string | null): Promise<boolean> {
  const [, N, r, p, salt, key] = (hash ?? NOBODYS_HASH).split('$');
  const expected = Buffer.from(key, 'base64url');
  const cost = { N: Number(N), r: Number(r), p: Number(p) };
  const actual = await derive(typed(password), Buffer.from(salt, 'base64url'), expected.length, cost);
  return timingSafeEqual(actual, expected) && hash !== null;
}

/** Longer passwords aren't normalised, because `normalize` takes quadratic time and would block the server. */
const LONGEST_TYPED = 1000;

/** Normalises accented letters, which keyboards write as one character or as two. */
const typed = (password: string) => (password.length > LONGEST_TYPED ? password : password.normalize('NFC'));
