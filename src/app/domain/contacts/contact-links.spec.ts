import { describe, expect, it } from 'vitest';
import {
  displayUrl,
  instagramHandle,
  instagramProfileUrl,
  phoneHref,
  safeExternalUrl,
  SHORTEST_PHONE,
} from './contact-links.ts';

it.each([
  [' @@nina.ink ', '@nina.ink', 'https://www.instagram.com/nina.ink/'],
  ['a/b?c', '@a/b?c', 'https://www.instagram.com/a%2Fb%3Fc/'],
  ['@ ', '', ''],
  [null, '', ''],
])('the typed Instagram name %j is shown as %j and links to %j', (typed, handle, address) => {
  expect([instagramHandle(typed), instagramProfileUrl(typed)]).toEqual([handle, address]);
});

it.each([
  ['+39 (333) 12-345', 'tel:+3933312345'],
  ['(+39) 02 555', 'tel:+3902555'],
  ['333+12345', 'tel:33312345'],
  ['02/55', ''],
  ['interno', ''],
])('the phone number %j has the link %j', (typed, link) =>
  expect(phoneHref(typed, SHORTEST_PHONE)).toBe(link),
);

describe('a website', () => {
  it.each([
    ['www.studio.it', 'https://www.studio.it/', 'studio.it'],
    [' studio.it/chi-siamo/?a=1 ', 'https://studio.it/chi-siamo/?a=1', 'studio.it/chi-siamo'],
    ['studio.it:8080', 'https://studio.it:8080/', 'studio.it:8080'],
    ['HTTP://Studio.it', 'http://studio.it/', 'studio.it'],
    ['caffè.it', 'https://xn--caff-8oa.it/', 'xn--caff-8oa.it'],
  ])('typed as %j links to %s and is shown as %s', (typed, address, shown) => {
    expect([safeExternalUrl(typed), displayUrl(address)]).toEqual([address, shown]);
  });

  it.each([
    'studio',
    'http://studio',
    'il mio sito.it',
    'javascript:alert(1)//a.it',
    'ftp://studio.it',
    'studio.it:abc',
    '',
    null,
  ])('typed as %j gets no link', (typed) => expect(safeExternalUrl(typed)).toBe(''));
});
