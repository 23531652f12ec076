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
import { isoNow } from '../../base/clock.ts';
import { emailAddress } from '../../base/email-address.ts';
import { HttpError } from '../../base/errors.ts';
import type { GoogleSettings } from '../../base/settings.ts';
import type { Database } from '../../database/connect.ts';
import { users } from '../../database/schema/accounts.ts';
import { createArtist } from '../artist-work/new-artist.ts';
import { chosenLocale, mailProofLink } from './accounts.ts';
import { revokeUnverifiedAccess } from './pre-hijacking.ts';

/** Ties Google's response to the browser that started the sign-in. Stored in that browser. */
export interface Attempt {
  readonly state: string;
  readonly nonce: string;
  readonly codeVerifier: string;
}

interface GoogleProfile {
  readonly subject: string;
  readonly email: string;
  readonly name: string;
  /**
   * Whether Google hosts the mailbox. If not, Google only knows that the person once had access to it, perhaps years
   * ago.
   */
  readonly hasMailbox: boolean;
}

export class GoogleSignIn {
  readonly #settings: GoogleSettings;
  #found: Promise<Configuration> | null = null;

  constructor(settings: GoogleSettings) {
    this.#settings = settings;
  }

  /** Returns the URL of Google's sign-in page, and what the browser has to present with the response. */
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

  /**
   * Returns who has signed in. Throws unless the response belongs to the attempt and Google has verified the email
   * address.
   */
  async finish(answer: URL, { state, nonce, codeVerifier }: Attempt): Promise<GoogleProfile> {
    const tokens = await authorizationCodeGrant(await this.configuration(), answer, {
      expectedState: state,
      expectedNonce: nonce,
      pkceCodeVerifier: codeVerifier,
      idTokenExpected: true,
    });
    const claims = tokens.claims();
    if (typeof claims?.email !== 'string' || claims.email_verified !== true || !claims.sub) {
      throw new Error('Google returned no account with a verified email address');
    }
    const email = emailAddress(claims.email);
    // `hd` names the organisation whose mailboxes Google hosts.
    const hasMailbox = Boolean(claims['hd']) || /@(gmail|googlemail)\.com$/.test(email);
    return { subject: claims.sub, email, name: shownName(claims.name, email), hasMailbox };
  }

  /** Loaded once. After a failure, the next sign-in retries. */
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
 * Finds or creates the account for a Google sign-in: first by Google id, then by email address. An account that already
 * has this email address is only opened if Google hosts the mailbox.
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
    // The previous verification link may have expired.
    await mailProofLink(tx, known, known.locale ?? locale);
    return known.id;
  }

  const [created] = await tx
    .insert(users)
    .values({
      email,
      name,
      googleSubject: subject,
      emailProvenAt: hasMailbox ? isoNow() : null,
      locale: chosenLocale(pages),
    })
    .onConflictDoNothing({ target: users.email })
    .returning({ id: users.id });
  if (created) {
    if (asArtist) await createArtist(tx, created.id, { displayName: name });
    await mailProofLink(tx, { id: created.id, email, emailProven: hasMailbox }, locale);
    return created.id;
  }
  if (!hasMailbox) throw new HttpError('EMAIL_TAKEN');

  const [owner] = await tx.select({ id: users.id }).from(users).where(eq(users.email, email)).for('update');
  await revokeUnverifiedAccess(tx, owner.id);
  await tx.update(users).set({ googleSubject: subject }).where(eq(users.id, owner.id));
  return owner.id;
}
