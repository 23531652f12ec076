import { describe, expect, it } from 'vitest';
import { inAppPath, isAuthPath, returnParamOf, safeReturnPath } from './return-paths.ts';

const longest = `/${'a'.repeat(1999)}`;

describe('a return path', () => {
  it.each([
    ['/artista/richieste?tab=nuove#top', '/artista/richieste?tab=nuove#top'],
    ['  /app/cerca ', '/app/cerca'],
    ['/app/./progetti/../cerca', '/app/cerca'],
    ['/artisti/noà?q=a b', '/artisti/no%C3%A0?q=a%20b'],
    ['/accedimi', '/accedimi'],
    ['/accedi/conferma-email?token=t', '/accedi/conferma-email?token=t'],
    [longest, longest],
  ])('is accepted: %s', (value, path) => expect(safeReturnPath(value)).toBe(path));

  it.each([
    ['another site', 'https://evil.example/app'],
    ['another site without scheme', '//evil.example'],
    ['another site after a space', ' //evil.example'],
    ['a backslash that browsers read as a slash', '/\\evil.example'],
    ['a backslash later in the path', '/app\\..\\\\evil.example'],
    ['a double slash after a dot segment', '/.//evil.example'],
    ['a double slash after a parent segment', '/app/..//evil.example'],
    ['a double slash after an encoded dot', '/%2e//evil.example'],
    ['a tab that browsers ignore', '/\t/evil.example'],
    ['a line break', '/app\r\nLocation: https://evil.example'],
    ['a script URL', 'javascript:alert(1)'],
    ['no leading slash', 'app/cerca'],
    ['a text that is too long', `${longest}a`],
    ['an empty text', ''],
    ['a value that isn’t a text', ['/app']],
    ['a missing value', undefined],
  ])('is rejected: %s', (_, value) => {
    expect(safeReturnPath(value)).toBeNull();
    expect(safeReturnPath(value, { allowAuth: true })).toBeNull();
  });

  it.each(['/accedi', '/accedi/recupera', '/accedi?ritorno=/app', '/app/../accedi'])(
    'is accepted only if sign-in pages are allowed: %s',
    (value) => {
      expect(safeReturnPath(value)).toBeNull();
      expect(isAuthPath(safeReturnPath(value, { allowAuth: true }) ?? '')).toBe(true);
    },
  );
});

describe('a link from outside the app', () => {
  it.each([
    ['/app/progetti/abc', '/app/progetti/abc'],
    ['https://vellora.example/artisti/noa?da=/a#b', '/artisti/noa?da=/a#b'],
    ['https://www.vellora.example/artisti', '/artisti'],
    ['HTTPS://VELLORA.example', '/'],
    ['http://vellora.example/artisti', null],
    ['https://vellora.example:8443/artisti', null],
    ['https://evil.example/artisti', null],
    ['https://vellora.example@evil.example/artisti', null],
    ['https://vellora.example.evil.example/artisti', null],
    ['https://vellora.example//evil.example', null],
    ['https://vellora.example/accedi/nuova-password?token=t', null],
    ['app.vellora://auth/app', null],
    [' /app', null],
    ['app', null],
    ['', null],
    [null, null],
  ])('is reduced to its path, or rejected: %s → %s', (value, path) =>
    expect(inAppPath(value, 'https://vellora.example')).toBe(path),
  );
});

describe('the return path in a query', () => {
  it.each([
    [{ ritorno: '/app', returnTo: '/studio' }, '/app'],
    [{ returnTo: '/studio' }, '/studio'],
    [{ ritorno: '', returnTo: '/studio' }, undefined],
    [{}, undefined],
  ])('is read from either parameter: %o → %s', (query, path) => expect(returnParamOf(query)).toBe(path));
});
