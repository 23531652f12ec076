import { readFileSync } from 'node:fs';
import { describe, expect, it } from 'vitest';
import { ERRORS } from './shared.ts';

const translations = (locale: string): Record<string, string> =>
  JSON.parse(readFileSync(new URL(`../public/i18n/${locale}/shared.json`, import.meta.url), 'utf8'));

describe.each(['en', 'es', 'fr', 'de'])('error messages in %s', (locale) => {
  const catalogue = translations(locale);

  it('are all translated', () => {
    const messages = Object.values(ERRORS).flatMap(({ message }) => message || []);
    expect(messages.filter((text) => (catalogue[text] ?? text) === text)).toEqual([]);
  });

  // If a form doesn't know an error code, it looks for these words in the message to find the field.
  it.each([
    { code: 'EMAIL_INVALID', names: /mail/i },
    { code: 'EMAIL_TAKEN', names: /mail/i },
    { code: 'CONTACT_REQUIRED', names: /mail/i },
    { code: 'NAME_INVALID', names: /^(?!.*mail).*(name|nombre|nom\b)/i },
    { code: 'PASSWORD_WEAK', names: /^(?!.*(mail|nome|name))/i },
    { code: 'INVALID', names: /^(?!.*(mail|nome|name))/i },
  ] as const)('mention the field that $code refers to', ({ code, names }) => {
    expect(catalogue[ERRORS[code].message]).toMatch(names);
  });
});
