import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, describe, expect, it } from 'vitest';
import { readSettings, whatIsMissing } from './settings.ts';

const dataDir = mkdtempSync(join(tmpdir(), 'vellora-'));
afterAll(() => rmSync(dataDir, { recursive: true }));
const read = (env = {}) => readSettings({ DATA_DIR: join(dataDir, 'new'), ...env });

describe('the settings', () => {
  it('have defaults for all variables', () => {
    expect(read({ PORT: '4000', API_ORIGIN: '' })).toMatchObject({
      webOrigin: 'http://localhost:4000',
      apiOrigin: 'http://localhost:4000',
      databaseUrl: null,
      google: null,
      operator: { name: '', address: '', email: '' },
      nativeOrigins: ['capacitor://localhost', 'https://localhost', 'http://localhost'],
    });
  });

  it('generate a secret once, in a file that only the server can read', () => {
    const { sessionSecret } = read();
    const file = join(dataDir, 'new/secret');
    expect(sessionSecret).toHaveLength(43);
    expect(sessionSecret).toBe(readFileSync(file, 'utf8'));
    expect(statSync(file).mode & 0o777).toBe(0o600);
    expect(read().sessionSecret).toBe(sessionSecret);
  });

  it('name every invalid variable', () => {
    const env = {
      PORT: '80a',
      WEB_ORIGIN: 'https://example.org/app',
      RATE_LIMITS: 'no',
      DATABASE_URL: 'mysql://localhost',
      GOOGLE_CLIENT_ID: 'only-half',
      FIREBASE_ACCOUNT_FILE: import.meta.filename,
      APNS_KEY_FILE: '/nowhere.p8',
      APNS_KEY_ID: 'only-a-part',
      SESSION_SECRET: 'short',
      MAIL_FROM: 'Vellora',
      OPERATOR_EMAIL: 'info',
      APK_FILE: '/nowhere.apk',
    };
    for (const name of Object.keys(env)) expect(() => read(env)).toThrow(name);
  });

  it('name the variables that a public site still needs', () => {
    const service = { DATABASE_URL: 'postgres://localhost/vellora' };
    const lacks = (env: object) =>
      whatIsMissing(read(env)).flatMap((sentence) => sentence.match(/[A-Z]+_[A-Z]+/g));
    expect(lacks({})).toEqual([]);
    const operator = { OPERATOR_NAME: 'Anna', OPERATOR_ADDRESS: 'Lecce', OPERATOR_EMAIL: 'a@example.org' };
    const mails = { SMTP_URL: 'smtp://localhost', MAIL_FROM: 'ciao@example.org' };
    const whole = { WEB_ORIGIN: 'https://example.org', ...mails, ...operator };
    expect(lacks(service)).toEqual(Object.keys(whole));
    // A mail server means real users, even with the embedded database.
    const { SMTP_URL, ...others } = whole;
    expect(lacks({ SMTP_URL })).toEqual(Object.keys(others));
    expect(lacks({ ...service, ...whole, OPERATOR_ADDRESS: '' })).toEqual(Object.keys(operator));
    expect(lacks({ ...service, ...whole })).toEqual([]);
  });
});
