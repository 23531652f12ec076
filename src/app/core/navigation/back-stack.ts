import { pathOf } from './route-meta.ts';

/** How a navigation changes the list of visited URLs. */
export type NavigationKind = 'push' | 'replace' | 'pop' | 'back' | 'jump';

/** Returns the visited URLs after a navigation to `url`, oldest first. */
export function recordNavigation(stack: readonly string[], kind: NavigationKind, url: string): string[] {
  switch (kind) {
    case 'jump':
      return [url];
    case 'replace':
      return replaceNewest(stack, url);
    case 'back':
      return cutBackTo(stack, url) ?? replaceNewest(stack, url);
    case 'pop':
      return cutBackTo(stack, url) ?? [...stack.slice(0, -2), url];
    case 'push': {
      const newest = stack.at(-1);
      const isSamePage = newest !== undefined && pathOf(newest) === pathOf(url);
      return isSamePage ? replaceNewest(stack, url) : [...stack, url];
    }
  }
}

export function replaceNewest(stack: readonly string[], url: string): string[] {
  return [...stack.slice(0, -1), url];
}

/** Returns the stack up to the last earlier visit of `url`, or undefined if there was none. */
function cutBackTo(stack: readonly string[], url: string): string[] | undefined {
  const found = stack.lastIndexOf(url, Math.max(stack.length - 2, 0));
  return found < 0 ? undefined : stack.slice(0, found + 1);
}
