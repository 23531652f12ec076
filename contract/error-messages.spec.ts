import { readFileSync } from 'node:fs';
import { describe, expect, it } from 'vitest';
import { ERRORS } from './shared.ts';

const translations = (locale: string): Record<string, string> =>
  JSON.parse(readFileSync(new URL(`../public/i18n/${locale}/shared.json`, import.meta.url), 'utf8'));

describe.each(['en', 'es', 'fr', 'de'])('the messages of refusals in %s', (locale) => {
  const catalogue = translations(locale);

  it('are all translated: a page shows none of them otherwise', () => {
    const messages = Object.values(ERRORS).flatMap(({ message }) => message || []);
    expect(messages.filter((text) => (catalogue[text] ?? text) === text)).toEqual([]);
  });

  // A form that does not know a refusal's code finds the field by these words.
  it.each([
    { code: 'EMAIL_INVALID', names: /mail/i },
    { code: 'EMAIL_TAKEN', names: /mail/i },
    { code: 'CONTACT_REQUIRED', names: /mail/i },
    { code: 'NAME_INVALID', names: /^(?!.*mail).*(name|nombre|nom\b)/i },
    { code: 'PASSWORD_WEAK', names: /^(?!.*(mail|nome|name))/i },
    { code: 'INVALID', names: /^(?!.*(mail|nome|name))/i },
  ] as const)('$code names its field', ({ code, names }) => {
    expect(catalogue[ERRORS[code].message]).toMatch(names);
  });
});
