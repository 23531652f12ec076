import { describe, expect, it } from 'vitest';
import { type NavigationKind, recordNavigation } from './back-stack.ts';

describe('recordNavigation', () => {
  it.each<[string, string[], NavigationKind, string, string[]]>([
    ['a link to another page', ['/a', '/b', '/c'], 'push', '/d', ['/a', '/b', '/c', '/d']],
    ['a link to the same page', ['/a', '/b', '/c'], 'push', '/c?x=1#y', ['/a', '/b', '/c?x=1#y']],
    ['the first page', [], 'push', '/a', ['/a']],
    ['a replaced URL', ['/a', '/b'], 'replace', '/x', ['/a', '/x']],
    ['the browser’s back button', ['/a', '/b', '/c'], 'pop', '/b', ['/a', '/b']],
    ['several steps back in the browser', ['/a', '/b', '/a', '/c'], 'pop', '/a', ['/a', '/b', '/a']],
    ['a step in the browser to a page that isn’t in the list', ['/a', '/b', '/c'], 'pop', '/x', ['/a', '/x']],
    ['a step in the browser away from the only page', ['/c'], 'pop', '/x', ['/x']],
    ['a step back to an earlier page', ['/a', '/b', '/c'], 'back', '/a', ['/a']],
    ['a step back to a page never visited', ['/a', '/b', '/c'], 'back', '/x', ['/a', '/b', '/x']],
    ['a change of section', ['/a', '/b', '/c'], 'jump', '/b', ['/b']],
  ])('updates the visited URLs after %s', (_, stack, kind, url, expected) => {
    expect(recordNavigation(stack, kind, url)).toEqual(expected);
  });
});
