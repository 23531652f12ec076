/** View models for the list of unclaimed pages. */
import type { UnclaimedProfile } from '../../../../../contract/admin.ts';
import { instagramHandle } from '../../../domain/contacts/contact-links.ts';
import { joinParts } from '../../../domain/short-texts.ts';
import { foldAccents } from '../../../domain/slug.ts';
import { translate } from '../../../domain/translate.ts';

export const PAGES_AT_ONCE = 20;
/** Number of pages from which the search field is shown. */
export const SEARCH_FROM = 9;

export interface UnclaimedRow {
  readonly slug: string;
  readonly name: string;
  readonly sub: string;
  readonly hidden: boolean;
  readonly pending: string;
}

export function unclaimedRow(page: UnclaimedProfile): UnclaimedRow {
  const { slug, displayName: name, where, instagram, hidden, pendingClaims } = page;
  const sub = joinParts(where.trim(), instagramHandle(instagram));
  return { slug, name, sub, hidden, pending: hidden ? '' : pendingClaimsText(pendingClaims) };
}

export function pendingClaimsText(count: number): string {
  if (count === 0) return '';
  return count === 1 ? translate('1 RICHIESTA') : translate('{n} RICHIESTE', { n: count });
}

export function unclaimedView(pages: readonly UnclaimedProfile[], query: string, limit: number) {
  const matches = sortUnclaimed(pages).filter((page) => matchesUnclaimedQuery(page, query));
  return { pages: matches.slice(0, limit), more: Math.max(0, matches.length - limit) };
}

export function matchesUnclaimedQuery(page: UnclaimedProfile, query: string): boolean {
  const wanted = foldAccents(query).trim().replace(/^@+/, '');
  const { displayName, where, instagram, slug } = page;
  return [displayName, where, instagram, slug].some((text) => foldAccents(text ?? '').includes(wanted));
}

const names = new Intl.Collator('it', { sensitivity: 'base' });

/** Sorts pages by name, with those taken down last. */
function sortUnclaimed(pages: readonly UnclaimedProfile[]): UnclaimedProfile[] {
  return [...pages].sort(
    (a, b) => Number(a.hidden) - Number(b.hidden) || names.compare(a.displayName, b.displayName),
  );
}

/** Updates the number of pending claims after a rejection. */
export function withOneClaimLess(pages: readonly UnclaimedProfile[], slug: string): UnclaimedProfile[] {
  return pages.map((page) =>
    page.slug === slug ? { ...page, pendingClaims: Math.max(0, page.pendingClaims - 1) } : page,
  );
}
