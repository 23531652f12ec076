import { eq } from 'drizzle-orm';
import {
  allowInsecureRequests,
  authorizationCodeGrant,
  buildAuthorizationUrl,
  calculatePKCECodeChallenge,
  discovery,
  enableNonRepudiationChecks,
  randomNonce,
  randomPKCECodeVerifier,
  randomState,
  type Configuration,
} from 'openid-client';
import { MAX_NAME_LENGTH } from '../../../contract/limits.ts';
import type { LocaleCode } from '../../../src/app/domain/locales.ts';
import { PERSON } from '../../auth/person.ts';
import { fromNow } from '../../base/clock.ts';
import { emailAddress } from '../../base/email-address.ts';
import { Refusal } from '../../base/errors.ts';
import type { GoogleSettings } from '../../base/settings.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { createArtist } from '../artist-work/new-artist.ts';
import { askForProof, chosenLocale } from './accounts.ts';
import { shutOutStrangers } from './strangers.ts';

/** What ties the answer of Google to the browser that asked. It stays in that browser. */
export interface Attempt {
  readonly state: string;
  readonly nonce: string;
  readonly codeVerifier: string;
}

interface GoogleProfile {
  readonly subject: string;
  readonly email: string;
  readonly name: string;
  /** Google runs it. Anywhere else the address was theirs when they gave it to Google, perhaps years ago. */
  readonly hasMailbox: boolean;
}

export class Google {
  readonly #settings: GoogleSettings;
  #found: Promise<Configuration> | null = null;

  constructor(settings: GoogleSettings) {
    this.#settings = settings;
  }

  /** Where to send the browser, and what it has to bring back with the answer. */
  async begin(callback: string): Promise<{ address: string; attempt: Attempt }> {
    const attempt = { state: randomState(), nonce: randomNonce(), codeVerifier: randomPKCECodeVerifier() };
    const address = buildAuthorizationUrl(await this.configuration(), {
      redirect_uri: callback,
      scope: 'openid email profile',
      state: attempt.state,
      nonce: attempt.nonce,
      code_challenge: await calculatePKCECodeChallenge(attempt.codeVerifier),
      code_challenge_method: 'S256',
      prompt: 'select_account',
    });
    return { address: address.href, attempt };
  }

  /** Who has signed in. Fails unless the answer belongs to the attempt and Google vouches for the address. */
  async finish(answer: URL, { state, nonce, codeVerifier }: Attempt): Promise<GoogleProfile> {
    const tokens = await authorizationCodeGrant(await this.configuration(), answer, {
      expectedState: state,
      expectedNonce: nonce,
      pkceCodeVerifier: codeVerifier,
      idTokenExpected: true,
    });
    const claims = tokens.claims();
    if (typeof claims?.email !== 'string' || claims.email_verified !== true || !claims.sub) {
      throw new Error('Google does not vouch for the person');
    }
    const email = emailAddress(claims.email);
    // `hd` names the organisation whose mailboxes Google runs.
    const hasMailbox = Boolean(claims['hd']) || /@(gmail|googlemail)\.com$/.test(email);
    return { subject: claims.sub, email, name: shownName(claims.name, email), hasMailbox };
  }

  /** Read once. After a failure the next sign-in tries again. */
  configuration(): Promise<Configuration> {
    const { issuer, clientId, clientSecret } = this.#settings;
    const insecure = new URL(issuer).protocol === 'http:' ? [allowInsecureRequests] : [];
    this.#found ??= discovery(new URL(issuer), clientId, clientSecret, undefined, {
      execute: [enableNonRepudiationChecks, ...insecure],
    }).catch((error: unknown) => {
      this.#found = null;
      throw error;
    });
    return this.#found;
  }
}

function shownName(name: unknown, email: string): string {
  const shown = typeof name === 'string' ? name.trim().replace(/\s+/g, ' ') : '';
  return (shown || email.split('@')[0]).slice(0, MAX_NAME_LENGTH);
}

/**
 * The account behind a Google sign-in: the one that knows it, else the one with its address, else a new one. An account
 * that has the address already opens only to who has the mailbox.
 */
export async function googleAccount(
  tx: Database,
  profile: GoogleProfile,
  asArtist: boolean,
  browsers: LocaleCode,
  pages?: LocaleCode,
): Promise<string> {
  const locale = pages ?? browsers;
  const { subject, email, name, hasMailbox } = profile;
  const [known] = await tx
    .select({ id: users.id, email: users.email, emailProven: PERSON.emailProven, locale: users.locale })
    .from(users)
    .where(eq(users.googleSubject, subject));
  if (known) {
    // The link that asks for it may have run out.
    await askForProof(tx, known, known.locale ?? locale);
    return known.id;
  }

  const [created] = await tx
    .insert(users)
    .values({
      email,
      name,
      googleSubject: subject,
      emailProvenAt: hasMailbox ? fromNow() : null,
      locale: chosenLocale(pages),
    })
    .onConflictDoNothing({ target: users.email })
    .returning({ id: users.id });
  if (created) {
    if (asArtist) await createArtist(tx, created.id, { displayName: name });
    await askForProof(tx, { id: created.id, email, emailProven: hasMailbox }, locale);
    return created.id;
  }
  if (!hasMailbox) throw new Refusal('EMAIL_TAKEN');

  const [owner] = await tx.select({ id: users.id }).from(users).where(eq(users.email, email)).for('update');
  await shutOutStrangers(tx, owner.id);
  await tx.update(users).set({ googleSubject: subject }).where(eq(users.id, owner.id));
  return owner.id;
}
