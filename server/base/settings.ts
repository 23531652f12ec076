import { createPrivateKey, randomBytes, type KeyObject } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import type { Operator } from '../../contract/site.ts';
import { isValidEmail } from '../../src/app/domain/contacts/typed-email.ts';

/** Everything that an operator can configure, each by an environment variable. */
export interface Settings {
  readonly port: number;
  readonly host: string;
  /** URL of a PostgreSQL server. Null for the embedded database in the data folder. */
  readonly databaseUrl: string | null;
  /** Folder of the embedded database, images, unsent emails and the generated secret. */
  readonly dataDir: string;
  /** Base of every link in emails and responses. Never taken from a request. */
  readonly webOrigin: string;
  /** Base URL of images, calendar feeds and callbacks. */
  readonly apiOrigin: string;
  /** Origins of the web views in the native apps. */
  readonly nativeOrigins: readonly string[];
  /** Signs tokens and links, and encrypts stored credentials. */
  readonly sessionSecret: string;
  readonly accessTokenSeconds: number;
  /** If null, every email is written to a file in the data folder. */
  readonly smtpUrl: string | null;
  readonly mailFrom: string;
  readonly google: GoogleSettings | null;
  /** If null, Android phones get no push notifications. */
  readonly firebase: FirebaseAccount | null;
  /** If null, iPhones get no push notifications. */
  readonly apple: AppleSettings | null;
  /** Who is responsible for the site, as its legal pages and footer say. */
  readonly operator: Operator;
  /** Whether to read the client's IP address from the header that a proxy in front of this server sets. */
  readonly trustProxy: boolean;
  readonly uploadMaxMb: number;
  readonly apkFile: string | null;
  readonly sampleData: boolean;
  /** If false, the marketplace is open: its home page is at `/`, and artists sign up. */
  readonly preregistration: boolean;
  readonly rateLimits: boolean;
  readonly logLevel: LogLevel;
}

/** Needed for signing in with Google and for linking a Google calendar. */
export interface GoogleSettings {
  readonly clientId: string;
  readonly clientSecret: string;
  /** URL of the identity provider. Always Google's, except in tests. */
  readonly issuer: string;
}

/** A service account of the Firebase project in which the Android app is registered. */
export interface FirebaseAccount {
  readonly projectId: string;
  readonly clientEmail: string;
  readonly privateKey: KeyObject;
  /** Endpoint that issues the account's access tokens. */
  readonly tokenUri: string;
}

/** A key for Apple's push service. */
export interface AppleSettings {
  readonly privateKey: KeyObject;
  readonly keyId: string;
  readonly teamId: string;
  readonly origin: string;
}

const LOG_LEVELS = ['fatal', 'error', 'warn', 'info', 'debug', 'trace', 'silent'] as const;
type LogLevel = (typeof LOG_LEVELS)[number];

/** Default sender of emails. Replies to it get lost. */
const NOBODYS_ADDRESS = 'Vellora <ciao@vellora.local>';

type Environment = Readonly<Record<string, string | undefined>>;

/** Reads and checks all settings. Throws one error that names every invalid variable. */
export function readSettings(env: Environment): Settings {
  const faults: string[] = [];

  /** Parses a variable. Returns the default if it is unset or empty. */
  function read<T>(name: string, fallback: T, parse: (value: string) => T | undefined, expected: string): T {
    const value = env[name]?.trim();
    if (!value) return fallback;
    const parsed = parse(value);
    if (parsed !== undefined) return parsed;
    faults.push(`${name} must be ${expected}`);
    return fallback;
  }
  const text = (name: string, fallback: string) => env[name]?.trim() || fallback;
  const optional = (name: string) => env[name]?.trim() || null;
  const whole = (name: string, fallback: number, min: number, max: number) =>
    read(name, fallback, wholeNumber(min, max), `a whole number from ${min} to ${max}`);
  const choice = <T extends string>(name: string, fallback: T, values: readonly T[]) =>
    read(name, fallback, (value) => values.find((each) => each === value), values.join(' or '));
  const origin = (name: string, fallback: string) =>
    read(name, fallback, webOrigin, 'an origin like https://example.org');
  const address = (name: string, ...schemes: string[]) => {
    const expected = `a URL that begins with ${schemes.join(' or ')}. In a password, # / ? are written %23 %2F %3F`;
    return read<string | null>(name, null, urlOf(schemes), expected);
  };

  const port = whole('PORT', 3000, 0, 65_535);
  const ownOrigin = origin('WEB_ORIGIN', `http://localhost:${port}`);
  const clientId = optional('GOOGLE_CLIENT_ID');
  const clientSecret = optional('GOOGLE_CLIENT_SECRET');
  const issuer = address('GOOGLE_ISSUER', 'https:', 'http:') ?? 'https://accounts.google.com';
  if (!clientId !== !clientSecret) {
    faults.push('GOOGLE_CLIENT_ID and GOOGLE_CLIENT_SECRET must be set together');
  }

  const firebase = read<FirebaseAccount | null>(
    'FIREBASE_ACCOUNT_FILE',
    null,
    accountIn,
    'the file of a service account',
  );
  const appleKey = read<KeyObject | null>('APNS_KEY_FILE', null, keyIn, 'the file of a private key');
  const keyId = optional('APNS_KEY_ID');
  const teamId = optional('APNS_TEAM_ID');
  const appleOrigin = origin('APNS_ORIGIN', 'https://api.push.apple.com');
  if (new Set([optional('APNS_KEY_FILE'), keyId, teamId].map(Boolean)).size > 1) {
    faults.push('APNS_KEY_FILE, APNS_KEY_ID and APNS_TEAM_ID must be set together');
  }

  const settings = {
    port,
    host: text('HOST', '0.0.0.0'),
    databaseUrl: address('DATABASE_URL', 'postgres:', 'postgresql:'),
    dataDir: resolve(text('DATA_DIR', './data')),
    webOrigin: ownOrigin,
    apiOrigin: origin('API_ORIGIN', ownOrigin),
    nativeOrigins: text('NATIVE_ORIGINS', 'capacitor://localhost,https://localhost,http://localhost')
      .split(',')
      .map((each) => each.trim())
      .filter(Boolean),
    accessTokenSeconds: whole('ACCESS_TOKEN_SECONDS', 900, 1, 86_400),
    smtpUrl: address('SMTP_URL', 'smtp:', 'smtps:'),
    mailFrom: read(
      'MAIL_FROM',
      NOBODYS_ADDRESS,
      withAddress,
      'an email address, or a name followed by an email address in < >',
    ),
    google: clientId && clientSecret ? { clientId, clientSecret, issuer } : null,
    firebase,
    apple: appleKey && keyId && teamId ? { privateKey: appleKey, keyId, teamId, origin: appleOrigin } : null,
    operator: {
      name: text('OPERATOR_NAME', ''),
      address: text('OPERATOR_ADDRESS', ''),
      email: read('OPERATOR_EMAIL', '', emailAddress, 'an email address'),
    },
    trustProxy: choice('TRUST_PROXY', 'false', ['true', 'false']) === 'true',
    uploadMaxMb: whole('UPLOAD_MAX_MB', 15, 1, 200),
    apkFile: read<string | null>('APK_FILE', null, existing, 'a file that exists'),
    sampleData: choice('SAMPLE_DATA', 'on', ['on', 'off']) === 'on',
    preregistration: choice('PREREGISTRATION', 'on', ['on', 'off']) === 'on',
    rateLimits: choice('RATE_LIMITS', 'on', ['on', 'off']) === 'on',
    logLevel: choice('LOG_LEVEL', 'info', LOG_LEVELS),
  };
  const givenSecret = read<string | null>('SESSION_SECRET', null, longText, 'at least 32 characters long');
  if (faults.length) throw new Error(`Invalid settings: ${faults.join('; ')}.`);

  return { ...settings, sessionSecret: givenSecret ?? keptSecret(settings.dataDir) };
}

/** Reads the secret, which is generated at the first start. Only the server's own user can read the file. */
function keptSecret(dataDir: string): string {
  const file = join(dataDir, 'secret');
  if (!existsSync(file)) {
    mkdirSync(dataDir, { recursive: true, mode: 0o700 });
    // Write to a temporary file and rename it, so that a crash never leaves half a secret.
    const draft = `${file}.${process.pid}`;
    writeFileSync(draft, randomBytes(32).toString('base64url'), { mode: 0o600 });
    renameSync(draft, file);
  }
  return readFileSync(file, 'utf8').trim();
}

/** Warnings for the log about settings that a public site needs. The server runs without them. */
export function whatIsMissing({ databaseUrl, webOrigin, smtpUrl, mailFrom, operator }: Settings): string[] {
  const missing: string[] = [];
  // An embedded database and no mail server mean that the operator is only trying out the product.
  if (!databaseUrl && !smtpUrl) return missing;
  if (new URL(webOrigin).hostname === 'localhost') {
    missing.push('Links in mails only work on this machine: set WEB_ORIGIN.');
  }
  if (!smtpUrl) missing.push('Mails are saved as files instead of being sent: set SMTP_URL.');
  if (mailFrom === NOBODYS_ADDRESS) missing.push('Replies to mails get lost: set MAIL_FROM.');
  if (!operator.name || !operator.address || !operator.email) {
    missing.push("The site doesn't say who runs it: set OPERATOR_NAME, OPERATOR_ADDRESS and OPERATOR_EMAIL.");
  }
  return missing;
}

const longText = (value: string) => (value.length >= 32 ? value : undefined);

const emailAddress = (value: string) => (isValidEmail(value) ? value : undefined);

const withAddress = (value: string) => (/[^\s<]@[^\s>]/.test(value) ? value : undefined);

const existing = (file: string) => (existsSync(file) ? file : undefined);

function keyIn(file: string): KeyObject | undefined {
  try {
    return createPrivateKey(readFileSync(file));
  } catch {
    return undefined;
  }
}

/** Reads a service account from the file that Google provides. */
function accountIn(file: string): FirebaseAccount | undefined {
  try {
    const { project_id, client_email, private_key, token_uri } = JSON.parse(readFileSync(file, 'utf8'));
    if (![project_id, client_email, token_uri].every((each) => each && typeof each === 'string'))
      return undefined;
    const privateKey = createPrivateKey(private_key);
    return { projectId: project_id, clientEmail: client_email, privateKey, tokenUri: token_uri };
  } catch {
    return undefined;
  }
}

const wholeNumber = (min: number, max: number) => (value: string) => {
  const number = Number(value);
  return Number.isInteger(number) && number >= min && number <= max ? number : undefined;
};

const urlOf = (schemes: string[]) => (value: string) =>
  URL.canParse(value) && schemes.includes(new URL(value).protocol) ? value : undefined;

function webOrigin(value: string): string | undefined {
  if (!URL.canParse(value)) return undefined;
  const url = new URL(value);
  const isOrigin = /^https?:$/.test(url.protocol) && url.pathname === '/' && !url.search && !url.hash;
  return isOrigin ? url.origin : undefined;
}
