import { describe, expect, it } from 'vitest';
import { failedReturn, safeReturnTo } from './return-to.ts';

const asked = (path: string) => `/accedi/smista?ritorno=${encodeURIComponent(path)}`;

describe('the return URL of a Google sign-in', () => {
  it.each([
    ['/artista/richieste?tab=nuove#top', '/artista/richieste?tab=nuove#top'],
    ['/app/./progetti/../cerca', '/app/cerca'],
  ])('keeps the requested page %s', (path, wanted) => {
    expect(safeReturnTo(asked(path))).toBe(asked(wanted));
    expect(failedReturn(asked(path))).toBe(`/accedi?errore=google&ritorno=${encodeURIComponent(wanted)}`);
  });

  it.each([
    undefined,
    '',
    'https://evil.example/accedi/smista',
    '//evil.example',
    '/accedi/smista/../..//evil.example',
    'app.vellora://auth?access=forged',
    'app.vellora://other',
    ...[
      '//evil.example',
      '/.//evil.example',
      '/a/..//evil.example',
      '/\\evil.example',
      '/\t/evil.example',
    ].map(asked),
    asked('https://evil.example'),
    asked(`/${'a'.repeat(2000)}`),
  ])('never leads to another site or path: %s', (returnTo) => {
    expect(safeReturnTo(returnTo)).toBe('/accedi/smista');
  });

  it('can be the phone app’s own', () => {
    expect(safeReturnTo('app.vellora://auth')).toBe('app.vellora://auth');
    expect(failedReturn('app.vellora://auth')).toBe('app.vellora://auth?error=google');
  });
});
